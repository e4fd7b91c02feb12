#pragma once

#include "Platform/Json.h"
#include "Providers/ToolStep.h"

#include <QSet>

// What sessions did: one line for each event, in a file for each day. Nothing here fails: what can't be written is left out, and what
// can't be read isn't there.
struct ActivityLog {
    QString folder;

    // `values` is an object with whatever else there is to say.
    void add(const QString &event, const QString &session, const Json &values = Json::object()) const;

    // The latest calls of these tools that succeeded, the newest first; of all tools when none are named.
    QList<ToolStep> steps(const std::optional<QSet<QString>> &tools, qint64 limit) const;
};
