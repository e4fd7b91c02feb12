#pragma once

#include "Tools/Connector.h"

// What people are asked before a connector's tool runs.
namespace ConnectorWords {

// The question in plain words, with what the call is about; nothing for tools that others made. `arguments` are the call's.
std::optional<QString> question(const QString &tool, const Connector &connector, const Json &arguments);

// What the call would change, move or delete, as it is now: its ID tells a person nothing. Empty for other calls, and when it isn't there.
QString meant(const QString &tool, const Connector &connector, const Json &arguments);

// Whether the tool changes nothing and reaches nobody.
bool onlyReads(const QString &tool, const Connector &connector);

}
