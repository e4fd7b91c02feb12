#pragma once

#include "Records/Team.h"
#include "Records/Workspace.h"
#include "Sessions/Saved/SessionStore.h"

#include <QSet>

// The latest tool calls that succeeded, the newest first, each with its session. Reading takes time the first time: never on the main
// thread.
namespace Activity {

using ToolNames = std::optional<QSet<QString>>; // absent: all tools

QList<ToolStep> ofWorkspace(const Workspace &workspace, const ToolNames &tools, qsizetype limit);
QList<ToolStep> ofAgent(const Agent &agent, const ToolNames &tools, qsizetype limit, const SessionStore &sessions); // its main chat too
QList<ToolStep> ofTeam(const Team &team, const ToolNames &tools, qsizetype limit); // in its chats
QList<ToolStep> ofProject(const Project &project, const ToolNames &tools, qsizetype limit, const SessionStore &sessions);

}
