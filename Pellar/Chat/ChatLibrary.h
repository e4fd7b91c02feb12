#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Project.h"
#include "Sessions/Saved/SessionStore.h"

#include <QtQml/qqmlregistration.h>

// The saved chats of a workspace, the latest first, as far as they were read.
class ChatLibrary : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<SessionInfo>, chats)
    OBSERVED(bool, isRead)
    OBSERVED(bool, hasMore)
    OBSERVED(bool, isReadingMore)
    OBSERVED(QStringList, problems) // one sentence for each chat that it lacks because it can't be read

public:
    // Without a store it shows those of the workspace that is current when it reads, and none from the moment another is entered.
    explicit ChatLibrary(const std::optional<SessionStore> &store = {}, QObject *parent = nullptr);

    SessionStore store() const { return given_.value_or(SessionStore()); }
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void more();
    // `done` is told why it failed; an empty text when it went well.
    using Done = std::function<void(const QString &trouble)>;
    void rename(const SessionInfo &chat, const QString &title, const Done &done);
    void remove(const SessionInfo &chat, const Done &done);

    // Those with all of the words in their titles.
    static QList<SessionInfo> found(const QList<SessionInfo> &chats, const QString &words);

    struct Day {
        QString title;
        QList<SessionInfo> chats;
        bool operator==(const Day &) const = default;
    };
    static QList<Day> byDay(const QList<SessionInfo> &chats, const QDateTime &now = QDateTime::currentDateTime());
    // With whom a chat was held, and in which project.
    static QString with(const SessionInfo &chat, const QList<Agent> &agents, const QList<Project> &projects);
    // The name of a saved chat's model.
    static QString modelName(const SessionInfo &chat);

private:
    void show(QList<SessionInfo> chats);
    void leave();
    void change(const std::function<void()> &work, const Done &done);

    const std::optional<SessionStore> given_;
    QString shown_; // the folder of the chats that are shown
    Errand refreshing_, readingMore_;
    Errands errands_;
};
