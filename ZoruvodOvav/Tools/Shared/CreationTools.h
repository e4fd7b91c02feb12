#pragma once

#include "Records/Creation.h"
#include "Tools/ToolContext.h"
#include "Tools/ToolOutput.h"

#include <variant>

// What tools share that work on creations, or that save points in the history of what agents made.
namespace CreationTools {

// The creation of that handle or title where the session's creations lie. Else the refusal, which names those that are there, or those of
// one title.
struct Found {
    Creation creation;
    Blueprint blueprint;
};
std::variant<Found, ToolOutput> find(const QString &name, const ToolContext &context);

// Checks what a creation is to draw on: other creations than `except`, and knowledge bundles. Gives each once, as it is kept in
// `Creation::uses`; else the refusal for the first that isn't there.
std::variant<QStringList, ToolOutput> resolve(const QStringList &uses, const QString &except, const ToolContext &context);

// What the creation draws on, a line for each, as its brief tells a model.
QStringList sources(const Creation &creation, const ToolContext &context);

// What hooks are told of a creation's event; the stage may be empty.
QMap<QString, QString> event(const Creation &creation, const QString &stage);

// Who is named in save points: the agent and its model.
QString author(const ToolContext &context);

// A creation as rules name it. Each project may have its own "shop", and what is allowed for one isn't for the others: "sea/shop".
QString ruleName(const QString &handle, const ToolContext &context);

// The requests to build and run what a creation made: an app, a program, or a service on a port of this computer.
PermissionRequest appRequest(const QString &handle, const ToolContext &context);
PermissionRequest requestToRunApp(const QString &name, const ToolContext &context); // a creation by its handle or title
PermissionRequest programRequest(const QString &handle, const ToolContext &context);
PermissionRequest serviceRequest(const QString &handle, const ToolContext &context);
}
