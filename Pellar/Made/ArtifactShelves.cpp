#include "Made/ArtifactShelves.h"

QList<int> ArtifactShelves::kinds(ArtifactShelf::Value shelf)
{
    QList<int> kinds;
    if (shelf != ArtifactShelf::Recent)
        for (const ArtifactKind::Value kind : ArtifactShelf::kinds(shelf))
            kinds += kind;
    return kinds;
}

QString ArtifactShelves::label(int kind)
{
    using namespace ArtifactKind;
    switch (Value(kind)) {
    case Speech:
    case Music:
    case Knowledge:
    case Other:
        return title(Value(kind));
    case Narrated:
        return "Narrated";
    default:
        return title(Value(kind)) + 's';
    }
}

QString ArtifactShelves::nothing(ArtifactShelf::Value shelf)
{
    static constexpr const char *words[] = {
        "Pictures, clips, sound and creations made in this workspace are listed here, the latest first.",
        "Pictures and clips made in this workspace, in any of its chats, are listed here.",
        "Documents, presentations, spreadsheets, checklists and brand kits created in this workspace are listed here. Files that agents "
        "write in a chat are shown there.",
        "Websites, web apps, games and apps made in this workspace are listed here.",
        "Reports and knowledge bundles researched in this workspace are listed here.",
        "Music, speech and narrated pieces made in this workspace are listed here.",
        "Films and animations made in this workspace are listed here.",
        "Books, comics and scripts made in this workspace are listed here.",
        "3D models, packages and anything else made in this workspace are listed here.",
    };
    return words[shelf];
}
