#pragma once

#include "Records/RecordEvents.h"
#include "Tools/ToolContext.h"

// The user's hooks for what happens where no session runs.
namespace Hooks {

// Carries out those that match, to their end. `context` is copied; the hooks get conversations of their own with the agents that
// they wake.
void fireOutsideSession(
    HookEvent::Kind kind, const Agent &agent, const QString &folder, const QMap<QString, QString> &values, const ToolContext &context);

// What a session, or whoever has a context like one's, hands to the operations on agents and projects.
RecordEvents recordEvents(const ToolContext &context);

}
