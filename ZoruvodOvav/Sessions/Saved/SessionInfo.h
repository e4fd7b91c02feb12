#pragma once

#include "Platform/Record.h"

#include <QDateTime>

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
