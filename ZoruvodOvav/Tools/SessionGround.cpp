#include "Platform/Files.h"
#include "Records/Creation.h"
#include "Tools/Tools.h"

static QString resolved(const QString &path)
{
    return PathPattern::resolved(path, QDir::homePath());
}

static bool isInAny(const QString &path, const QStringList &folders)
{
    return std::ranges::any_of(folders, [&](const QString &folder) { return Files::isAtOrIn(path, folder); });
}

HomeGround Tools::homeGround(const ToolContext &context)
{
    const Permissions &permissions = *context.permissions;
    const QStringList session{resolved(context.folder)};
    QStringList creations;
    for (const Creation &creation : Creations::discover(Creations::folder(context.project)))
        creations += resolved(creation.folder);
    QStringList base = permissions.workFolders(), memory{resolved(context.agent.memoryFolder())};
    if (context.project) {
        base += resolved(context.project->folder);
        memory += resolved(context.project->memoryFolder());
    }

    HomeGround ground{.kept = permissions.keptPaths(), .fence = permissions.fence(), .appFolders = memory + creations + base};
    ground.folders = session + ground.appFolders;
    for (const QString &folder : session + creations + permissions.folders()) {
        const bool isWorkspace = ground.fence && (folder == ground.fence->own || folder == ground.fence->root);
        if (!isWorkspace && isInAny(folder, base))
            ground.free += folder;
    }
    return ground;
}

bool Tools::needsCareAfterOutsideContent(const PermissionRequest &request, const ToolContext &context, const HomeGround &ground)
{
    if (request.tool == "Terminal")
        return !ground.keeps(request, context.folder);
    if (request.tool == "Connector")
        return !request.onlyReads || context.browser; // what was read could leave through the browser
    if (request.tool == "WebFetch")
        return context.outsideContent->privately();
    if (request.tool != "Read")
        return false;
    QStringList readable = ground.folders;
    for (const Skill &skill : context.skills->available)
        readable += resolved(skill.folder);
    return !isInAny(request.subject, readable);
}
