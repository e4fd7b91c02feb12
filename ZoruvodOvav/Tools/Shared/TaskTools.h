#pragma once

#include "Records/ProjectTask.h"
#include "Tools/ToolContext.h"
#include "Tools/ToolInput.h"
#include "Tools/ToolOutput.h"

// What tools share that turn to other agents, or work on a project and its tasks.
namespace TaskTools {

// The number of the task that a call names, or 0.
qint64 idIn(const ToolInput &input);
// The tasks or parts of a list of objects; none when it holds anything else.
QList<ProjectTasks::Proposal> proposals(const ToolInput &input, const char *name);
// How a tool's schema describes such a list; `detail` and `owner` say what they are beside the usual.
QString proposalsSchema(const QString &description, const QString &detail, const QString &owner);

// The session's project as its record is now. A session that is in none gets the refusal.
Project projectNow(const ToolContext &context);
ToolOutput outsideProject();

// The refusal for an agent that doesn't lead the project; nothing when nobody else does. `does` is what only the lead does.
std::optional<ToolOutput> onlyTheLead(const Project &project, const ToolContext &context, const QString &does);

// What a new agent thinks with: the model that is named, or else the user's usual one, the session's or its agent's.
std::optional<Model> brainOfNewAgent(const QString &named, const ToolContext &context);
// The sentence for a name that no model has, with those that there are.
QString noSuchModel(const QString &named);

}
