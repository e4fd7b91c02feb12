#pragma once

#include "Platform/Names.h"

#include <QtQml/qqmlregistration.h>

// The kinds of things that agents make. A creation takes its kind from its blueprint, a file from the tool that wrote it.
namespace ArtifactKind {
Q_NAMESPACE
QML_ELEMENT

enum Value {
    Image,
    Video,
    Music,
    Speech,
    Narrated,
    Film,
    Animation,
    Book,
    Comic,
    Script,
    Website,
    WebApp,
    Game,
    App,
    Report,
    Knowledge,
    Document,
    Presentation,
    Spreadsheet,
    Checklist,
    Brand,
    Model,
    Package,
    Other
};
Q_ENUM_NS(Value)

QString title(Value kind);
QString symbol(Value kind);
bool isPlayed(Value kind);
bool isManyFiles(Value kind); // a folder, not one file

std::optional<Value> ofTool(const QString &tool);
// Nothing for a blueprint whose creations aren't made things.
std::optional<Value> ofBlueprint(const QString &blueprint);

}

// The collections in which they are shown.
namespace ArtifactShelf {
Q_NAMESPACE
QML_ELEMENT

enum Value { Recent, ImagesVideos, Documents, WebsitesApps, Research, MusicAudio, Films, Books, Miscellaneous };
Q_ENUM_NS(Value)

QList<ArtifactKind::Value> kinds(Value shelf);

}
template <>
inline constexpr auto namesOf<ArtifactShelf::Value> =
    std::array{"recent", "imagesVideos", "documents", "websitesApps", "research", "musicAudio", "films", "books", "miscellaneous"};

namespace MadeAge {
Q_NAMESPACE
QML_ELEMENT

enum Value { NewToOld, OldToNew };
Q_ENUM_NS(Value)

}

// How a page shows its things.
namespace PageLayout {
Q_NAMESPACE
QML_ELEMENT

enum Value { Grid, List };
Q_ENUM_NS(Value)

}
template <>
inline constexpr auto namesOf<PageLayout::Value> = std::array{"grid", "list"};
