#pragma once

#include "Chat/Composer/ChatDraft.h"
#include "Chat/Composer/SlashCommands.h"
#include "Home/CapabilityRequest.h"
#include "Platform/Errands.h"
#include "Records/Skills.h"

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

    Q_INVOKABLE void refresh();

    // What the user has filled in for a start, whichever workspace is on screen. It is there until the work has begun.
    Q_INVOKABLE CapabilityRequest *wanted(const Capability &capability);
    // Begins the work in a workspace. The user may have left that before the files are copied.
    Q_INVOKABLE void begin(CapabilityRequest *request, const QString &folder, const Workspace &workspace);
    Q_SIGNAL void begun(CapabilityRequest *request, const WorkRequest &work, const Workspace &workspace);

private:
    SlashCommands commands_{[] { return SlashMenu::all(Skills::discover().skills, false); }}; // of the workspace that is on screen then
    QString page_;
    std::shared_ptr<ChatDraft> draft_;
    QMap<QString, CapabilityRequest *> wanted_; // by the start's id
    Errands errands_;
};
