#pragma once

#include "Creations/Kinds/Extensions/ExtensionKit.h"
#include "Records/Creation.h"
#include "Tools/ToolContext.h"

// What the user is asked when stages of a creation are put together.
namespace StageRequests {

// Before anything runs that a creation made, or that a blueprint names which didn't come with the program. Nothing when nothing does.
// With `always`, a blueprint that starts something is enough.
std::optional<PermissionRequest> toRun(
    const Creation &creation, const Blueprint &blueprint, const QList<Blueprint::Stage> &stages, bool always, const ToolContext &context);

// Before a skill or a blueprint is installed that no approval of a stage was about. `tool` and `input` are the call's label and summary.
bool allowInstalling(const ExtensionKit::Extension &extension, const QString &tool, const QString &input, const ToolContext &context);

}
