#include "Tools/Shared/ImageTools.h"

#include "Records/Creation.h"

QStringList ImageTools::folders(const ToolContext &context)
{
    return {PathPattern::resolved(context.folder, QDir::homePath()),
        PathPattern::resolved(Creations::folder(context.project), QDir::homePath())};
}
