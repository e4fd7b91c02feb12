#pragma once

#include "Tools/Connector.h"

// What people are asked before a connector's tool runs.
namespace ConnectorWords {

// The question in plain words, with what the call is about; nothing for tools that others made. `arguments` are the call's.
std::optional<QString> question(const QString &tool, const Connector &connector, const Json &arguments);

// What a call's arguments don't tell a person: which events, reminders or letters their IDs stand for, as these are now, and whom a new
// letter would be from. Empty when there is nothing to tell.
QString meant(const QString &tool, const Connector &connector, const Json &arguments);

// Whether the tool changes nothing and reaches nobody.
bool onlyReads(const QString &tool, const Connector &connector);

}
