#include "Tools/Shared/ImageTools.h"

#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Records/Creation.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Tools.h"

QStringList ImageTools::folders(const ToolContext &context)
{
    return {PathPattern::resolved(context.folder, QDir::homePath()),
        PathPattern::resolved(Creations::folder(context.project), QDir::homePath())};
}

bool ImageTools::isInFolders(const QString &path, const ToolContext &context)
{
    return std::ranges::any_of(folders(context), [&](const QString &folder) { return Files::isAtOrIn(path, folder); });
}

std::function<bool(const QString &)> ImageTools::mayRead(const ToolContext &context)
{
    // The session's folder may be the whole home folder, where nothing is read unasked.
    const bool isWide = Files::isAtOrIn(PathPattern::resolved(QDir::homePath(), "/"), folders(context)[0]);
    return [isWide, permissions = context.permissions, adding = Tools::allowRules(context)](const QString &file) {
        const auto isAllowed = [&] {
            const PermissionDecision reading = permissions->decide(FileTool::request("Read", file, {}), adding);
            return std::holds_alternative<PermissionDecision::Allow>(reading.decision);
        };
        return permissions->keptBack({file}, "Read").isEmpty() && (!isWide || isAllowed());
    };
}

std::optional<QRectF> ImageTools::region(const Json &asked)
{
    double values[4];
    for (int at = 0; const char *name : {"x", "y", "width", "height"}) {
        const auto value = asked.find(name);
        if (value == asked.end() || !value->is_number())
            return {};
        values[at++] = value->get<double>();
    }
    const auto [x, y, width, height] = values;
    if (!(x >= 0 && y >= 0 && width > 0 && height > 0 && x + width <= 1.001 && y + height <= 1.001))
        return {};
    return QRectF(x, y, std::min(width, 1 - x), std::min(height, 1 - y));
}
