#pragma once

#include "Platform/JsonName.h"
#include "Tools/ToolContext.h"

struct HookCatalog {
    QList<Hook> hooks;
    QStringList problems; // one sentence for each entry that can't be used
};

// A tool call as hooks may ask for it.
struct HookCall {
    QString label;
    std::optional<PermissionRequest> request;
    QString input; // its summary
};

// The user's own actions that follow events. Whoever fires an event keeps the hooks that match it and has them carried out.
namespace Hooks {

struct Outcome {
    std::optional<QString> stop; // why the tool call mustn't run
    QStringList skills; // to load into the session
};

QString file(); // of the current workspace

HookCatalog load(const QString &file);
Hook read(const Json &entry); // fails with what is wrong with the entry

// Carries out the session's hooks that match what happened, one after the other, to their end. What goes wrong with one is reported as
// its result. Stop ends the one that runs and those after it; whoever fires them goes on, and meets Stop where it waits next.
Outcome fire(
    HookEvent::Kind kind, const QMap<QString, QString> &values, const ToolContext &context, const std::optional<HookCall> &call = {});
bool matches(const QString &tool, const HookCall &call);

// Hooks are known by their place in the file, from 1.
void remove(qint64 number, const QString &file);
void turn(qint64 number, bool off, const QString &file);

}
