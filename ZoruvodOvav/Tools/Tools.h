#pragma once

#include "Permissions/HomeGround.h"
#include "Tools/Tool.h"

// All that models may ask for, and the one way to run it.
namespace Tools {

using List = QList<std::shared_ptr<const Tool>>;

// Handed over once, before the first session begins. Models are told of them in this order: when it changes, vendors have to read
// every chat anew.
void handOver(List tools);
const List &all();
QList<ToolDefinition> definitions();

// Nothing for a name that no tool has.
const Tool *tool(const QString &name);

// Runs a call that a model asked for, when the session's tools, the user's hooks, the rules and the user allow it. Never throws: what
// goes wrong is in the output. Blocks, also for as long as the user thinks about it.
ToolOutput run(const ToolCall &call, const ToolContext &context);

// What the session may do beside what the workspace's rules allow.
QStringList allowRules(const ToolContext &context);

// The folders in which the session's plain file work needs nobody's approval. `adding` are its own rules.
HomeGround homeGround(const ToolContext &context, const QStringList &adding);

// Whether a session that has read what others wrote, which may try to steer it, needs the user's approval for this.
bool needsCareAfterOutsideContent(const PermissionRequest &request, const ToolContext &context, const HomeGround &ground);

}
