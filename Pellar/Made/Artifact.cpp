#include "Made/Artifact.h"

#include <QFileInfo>

Artifact Artifact::of(const MadeFile &file, const QString &tool, const QList<Artifact> &known, const QDateTime &made)
{
    const QString path = file.content();
    if (file.copy.isEmpty())
        if (const auto found = std::ranges::find(known, path, &Artifact::id); found != known.end())
            return *found;
    static const QMap<MadeFileKind::Value, ArtifactKind::Value> kinds{{MadeFileKind::Picture, ArtifactKind::Image},
        {MadeFileKind::Video, ArtifactKind::Video}, {MadeFileKind::Sound, ArtifactKind::Speech},
        {MadeFileKind::Document, ArtifactKind::Document}};
    const QDateTime changed = made.isValid() ? made : QFileInfo(path).lastModified();
    return {.id = path,
        .title = file.name(),
        .kind = ArtifactKind::ofTool(tool).value_or(kinds[file.kind]),
        .at = changed.isValid() ? changed : QDateTime::currentDateTime(),
        .file = path};
}

QString Artifact::folder() const
{
    return creation ? creation->folder : file.section('/', 0, -2);
}

QString Artifact::dragged() const
{
    return isManyFiles() ? id : file;
}
