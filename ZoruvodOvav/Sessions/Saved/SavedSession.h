#pragma once

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/ToolStep.h"
#include "Sessions/Saved/ChatRecord.h"
#include "Sessions/Saved/Compaction.h"

// What lists show of a saved chat.
struct SessionInfo {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, title)
    FIELD(QString, agent) // its handle; empty for a chat without an agent
    FIELD(QString, providerName)
    FIELD(QString, model) // as its provider names it
    FIELD(QString, folder)
    FIELD(QDateTime, created)
    FIELD(QDateTime, updated)
    FIELD(QString, project) // its handle, or empty
public:
    bool operator==(const SessionInfo &) const = default;
};

// Why the user began a session, in the words of the one that it was broken out of. What that one has read counts as read by both.
struct Brief {
    Q_GADGET
    FIELD(QString, text)
    FIELD(bool, readOutsideContent)
    FIELD(bool, readPrivateContent)
public:
    bool operator==(const Brief &) const = default;
};

// A file was read, but isn't a saved session.
struct NotASavedSession : Failure {
    using Failure::Failure;
};

// A session as its file holds it.
struct SavedSession {
    SessionInfo info{};
    QString instructions{};
    qint64 contextTokens = 0;
    QStringList skills{}; // the loaded ones, in the order of loading
    QMap<QString, QString> asked{}; // by the handles of the agents that it asked, their sessions
    bool readOutsideContent = false;
    bool readPrivateContent = false;
    QStringList allowed{}; // the rules that hold for the rest of the session
    QList<std::optional<QDateTime>> times{}; // when each entry of the transcript was said
    QList<Compaction::Mark> marks{};
    QList<ToolStep> steps{};
    QList<ChatRecord::Entry> unrecorded{}; // what a main chat's record couldn't take yet
    QList<Json> history{}; // the provider's own
    std::optional<Files::Stamp> stamp{}; // the state of the file that it was read from

    static bool isID(const QString &text); // IDs name files
    static QString titleFrom(const QString &prompt); // its first line, made short
    static SavedSession read(const QString &file);
    // Keeps a file that isn't a saved session under another name beside it, and gives that name.
    static QString setAside(const QString &file);
    QByteArray data() const;
};
