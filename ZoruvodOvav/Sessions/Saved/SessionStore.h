#pragma once

#include "Providers/ToolStep.h"
#include "Sessions/Saved/SessionInfo.h"

#include <functional>

struct ActivityLog;
struct Agent;
struct Project;
struct SavedSession;

// The saved sessions of one folder, "<id>.json" each. It holds nothing but its place: copies are the same store, and any thread may
// use it. Reading, saving and listing take time: never on the main thread.
struct SessionStore {
    QString folder;
    QString logs; // where the activity log lies
    bool trashes; // what is deleted goes to the Trash

    // Without a place for the log, it is "logs" beside the folder.
    explicit SessionStore(const QString &folder = defaultFolder(), const std::optional<QString> &logs = {}, bool trashes = true);
    static QString defaultFolder(); // the current workspace's
    ActivityLog log() const;

    // The latest first. These never fail: what can't be read is left out. What was listed once isn't read again before it changes.
    QList<SessionInfo> list() const;
    QList<SessionInfo> list(const Agent &agent) const; // outside of projects
    QList<SessionInfo> list(const Project &project) const;
    QList<SessionInfo> list(const QDateTime &usedSince) const; // also those whose first answer is still to come
    struct Page {
        QList<SessionInfo> sessions; // ordered by when their files changed
        bool hasMore = false;
        QStringList problems; // one sentence for each file that no chat can be read from
    };
    Page list(qint64 first, qint64 after) const;
    std::optional<SessionInfo> info(const QString &id) const;
    QList<ToolStep> steps(const QString &id) const;

    void remove(const QString &id) const; // the user's hooks aren't told: see `SavedSessions::remove`
    // The sessions of a project that is removed lie in its folder then, so that they come back with it. Gives their IDs.
    QStringList removeWith(const Project &project, const std::function<void()> &remove) const;
    // Of one that was put back.
    void takeBack(const Project &project) const;
    void rename(const QString &id, const QString &title) const;
    void save(const SavedSession &saved) const;

    QString file(const QString &id) const;
};
