#include "Made/ArtifactKind.h"

#include <algorithm>

struct Look {
    const char *title, *symbol;
    const char *blueprint = nullptr; // whose creations are of this kind
    bool isManyFiles = false;
};
static constexpr Look looks[]{
    {"Image", "photo"},
    {"Video", "film"},
    {"Music", "music.note"},
    {"Speech", "waveform"},
    {"Narrated Piece", "waveform", "audio"},
    {"Film", "film", "film"},
    {"Animation", "sparkles.rectangle.stack", "motion"},
    {"Book", "book.closed", "book"},
    {"Comic", "rectangle.split.2x2", "comic"},
    {"Script", "text.alignleft", "script"},
    {"Website", "globe", "website", true},
    {"Web App", "macwindow", "webapp", true},
    {"Game", "gamecontroller", "game", true},
    {"App", "app.dashed", "app", true},
    {"Report", "doc.text.magnifyingglass", "report"},
    {"Knowledge Bundle", "books.vertical", "deep-dive", true},
    {"Document", "doc.text", "document"},
    {"Presentation", "rectangle.on.rectangle", "presentation"},
    {"Spreadsheet", "tablecells", "spreadsheet"},
    {"Checklist", "checklist", "checklist"},
    {"Brand Kit", "paintpalette", "brand", true},
    {"3D Model", "cube", "model"},
    {"Package", "shippingbox", "package", true},
    {"Other", "tray.full"},
};
static_assert(std::size(looks) == ArtifactKind::Other + 1);

QString ArtifactKind::title(Value kind)
{
    return looks[kind].title;
}

QString ArtifactKind::symbol(Value kind)
{
    return looks[kind].symbol;
}

bool ArtifactKind::isPlayed(Value kind)
{
    return kind >= Video && kind <= Animation;
}

bool ArtifactKind::isManyFiles(Value kind)
{
    return looks[kind].isManyFiles;
}

std::optional<ArtifactKind::Value> ArtifactKind::ofTool(const QString &tool)
{
    for (const Value kind : {Image, Video, Music, Speech})
        if (tool == looks[kind].title)
            return kind;
    return {};
}

std::optional<ArtifactKind::Value> ArtifactKind::ofBlueprint(const QString &blueprint)
{
    if (blueprint == "skill" || blueprint == "blueprint" || blueprint == "connector")
        return {};
    const auto look = std::ranges::find_if(looks, [&](const Look &look) { return look.blueprint && blueprint == look.blueprint; });
    return look == std::end(looks) ? Other : Value(look - looks);
}

QList<ArtifactKind::Value> ArtifactShelf::kinds(Value shelf)
{
    using namespace ArtifactKind;
    switch (shelf) {
    case Recent: {
        QList<ArtifactKind::Value> all;
        for (int kind = Image; kind <= Other; ++kind)
            all.append(ArtifactKind::Value(kind));
        return all;
    }
    case ImagesVideos:
        return {Image, Video};
    case Documents:
        return {Document, Presentation, Spreadsheet, Checklist, Brand};
    case WebsitesApps:
        return {Website, WebApp, Game, App};
    case Research:
        return {Report, Knowledge};
    case MusicAudio:
        return {Music, Speech, Narrated};
    case Films:
        return {Film, Animation};
    case Books:
        return {Book, Comic, Script};
    case Miscellaneous:
        return {Model, Package, Other};
    }
    return {};
}
