/*
 * Judges a place before anything is made for it: at() refuses where nothing may be written and
 * stamps the file that would be replaced, and with() carries that into the permission request.
 */
#include "MediaTools/Destination.h"

#include "Platform/AgentWork.h"
#include "Platform/Failure.h"
#include "Tools/KeptCopy.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Tools.h"

#include <QFileInfo>

static bool mayChange(const QString &path, const ToolContext &context)
{
    // Only a plain Allow counts; a decision to ask is a no here.
    const PermissionDecision change = context.permissions->decide(FileTool::request("Edit", path, {}), Tools::allowRules(context));
    return std::holds_alternative<PermissionDecision::Allow>(change.decision);
}

Destination Destination::at(const QString &path, const QString &named, const ToolContext &context)
{
    FileTool::leaveBundlesAlone(path);
    if (!context.permissions->keptBack({path}, "Edit").isEmpty())
        throw Failure("Nothing may be saved at " + PathPattern::abbreviated(path) + " unasked: give another place.");
    if (QFileInfo(path).isDir())
        throw Failure(PathPattern::abbreviated(path) + " is a folder: give a file in it.");
    Destination file{.path = path};
    // If "a.wav" was named and the path became "a.mp3", a file there is stamped only when an agent
    // signed it. Otherwise `replaced` stays empty.
    if (PathPattern::resolved(named, context.folder) == path || AgentWork::isSigned(path))
        file.replaced = Files::stamp(path);
    file.isAsked = file.replaced && !(context.versions && hasKeptCopy(path, *context.versions)) && !mayChange(path, context);
    return file;
}

PermissionRequest Destination::with(PermissionRequest request) const
{
    if (replaced)
        request.replaced = replaced->text();
    if (!isAsked)
        return request;
    // The request has to come with its actions, as they are used unchecked.
    for (PermissionRequest::Action &action : *request.actions)
        action.writesToFile = true;
    request.preview = "Replaces the file that is there\n" + request.preview.value_or("");
    return request;
}
