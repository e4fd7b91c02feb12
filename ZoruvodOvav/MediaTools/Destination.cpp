#include "MediaTools/Destination.h"

#include "Platform/Failure.h"
#include "Tools/KeptCopy.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Tools.h"

#include <QFileInfo>

static bool mayChange(const QString &path, const ToolContext &context)
{
    const PermissionDecision change = context.permissions->decide(FileTool::request("Edit", path, {}), Tools::allowRules(context));
    return std::holds_alternative<PermissionDecision::Allow>(change.decision);
}

Destination Destination::at(const QString &path, const ToolContext &context)
{
    FileTool::leaveBundlesAlone(path);
    if (!context.permissions->keptBack({path}, "Edit").isEmpty())
        throw Failure("Nothing may be saved at " + PathPattern::abbreviated(path) + " unasked: give another place.");
    Destination file{.path = path, .isThere = QFileInfo::exists(path)};
    if (QFileInfo(path).isDir())
        throw Failure(PathPattern::abbreviated(path) + " is a folder: give a file in it.");
    file.isAsked = file.isThere && !(context.versions && hasKeptCopy(path, *context.versions)) && !mayChange(path, context);
    return file;
}

PermissionRequest Destination::with(PermissionRequest request) const
{
    if (!isAsked)
        return request;
    for (PermissionRequest::Action &action : *request.actions)
        action.writesToFile = true;
    request.preview = "Replaces the file that is there\n" + request.preview.value_or("");
    return request;
}
