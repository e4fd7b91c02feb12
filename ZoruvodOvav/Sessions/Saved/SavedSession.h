#pragma once

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/ToolStep.h"
#include "Sessions/Saved/ChatRecord.h"
#include "Sessions/Saved/Compaction.h"
#include "Sessions/Saved/SessionInfo.h"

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
