#pragma once

#include "Chat/Composer/ChatDraft.h"
#include "Chat/Composer/SlashCommands.h"
#include "Home/Capability.h"
#include "Platform/Errands.h"
#include "Records/Skills.h"
#include "Shared/Outcome.h"

// How a piece of work begins.
struct WorkRequest {
    Q_GADGET
    FIELD(QString, words)
    FIELD(QStringList, files) // that the model is shown at once
public:
    bool operator==(const WorkRequest &) const = default;
};

// The ready starts.
class QuickStart : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<Capability>, offered) // those that can be done here
    Q_PROPERTY(SlashCommands *commands READ commands CONSTANT) // in a request
    Q_PROPERTY(QString page READ page WRITE setPage) // that has a box for requests
    Q_PROPERTY(ChatDraft *draft READ draft NOTIFY draftChanged) // what is written there, whichever workspace is on screen

public:
    explicit QuickStart(QObject *parent = nullptr) : QObject(parent) { }

    SlashCommands *commands() { return &commands_; }
    const QString &page() const { return page_; }
    void setPage(const QString &page);
    ChatDraft *draft() const { return draft_.get(); }
    Q_SIGNAL void draftChanged();

    // The answers that were given to a start and not used yet, as an earlier program has left them.
    Q_INVOKABLE static QVariantMap kept(const QString &start);
    Q_INVOKABLE static void keep(const QString &start, const QVariantMap &answers);

    Q_INVOKABLE void refresh();
    Q_INVOKABLE static bool canStart(const Capability &capability, const QVariantMap &answers) { return capability.canStart(answers); }
    // Copies the files into the folder of the chat that is to do the work, and puts the answers into words. Gives a WorkRequest.
    Q_INVOKABLE void prepare(
        const Capability &capability, const QVariantMap &answers, const QStringList &files, const QString &folder, Outcome *outcome);

    static WorkRequest request(const Capability &capability, const QVariantMap &answers, const QStringList &files, const QString &folder,
        const QDateTime &now = QDateTime::currentDateTime());

private:
    SlashCommands commands_{[] { return SlashMenu::all(Skills::discover().skills, false); }}; // of the workspace that is on screen then
    QString page_;
    std::shared_ptr<ChatDraft> draft_;
    Errands errands_;
};
