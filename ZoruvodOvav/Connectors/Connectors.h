#pragma once

#include "Tools/ToolContext.h"

// The groups of tools through which agents reach the user's own applications and what others made.
namespace Connectors {

// Made anew at each call: what they tell models names the time zone of now. Their names are nobody else's.
QList<Connector> builtIn();

// All that the current workspace could offer, the built-in ones first. A server that doesn't run has no tools and no `call`.
QList<Connector> all();

// Those that an agent may use: its own list, the project's and the workspace's each limit them. No list sets no limit, an empty one
// admits nothing.
QList<Connector> available(const Agent &agent, const std::optional<Project> &project, const Workspace &workspace);

// The one that a session's tools reach under a name. What a session was given at its start it keeps; what a creation has installed since
// then comes to it.
std::optional<Connector> named(const QString &name, const ToolContext &context);

// Nothing for a name that none of the connector's tools has.
const ConnectorTool *tool(const QString &name, const Connector &connector);

}
