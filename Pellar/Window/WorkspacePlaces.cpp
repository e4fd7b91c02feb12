#include "Window/WorkspacePlaces.h"

#include <array>

struct PlaceWords {
    const char *title, *symbol;
};
static constexpr std::array<PlaceWords, WorkspacePlace::Miscellaneous + 1> words{{
    {"Home", "house.fill"},
    {"Quick Start", "tablecells"},
    {"Pellar Marketplace", "storefront"},
    {"Hire a Pellar Expert", "wrench.adjustable"},
    {"Join as a Pellar Expert", "person.badge.plus"},
    {"Recent", "clock"},
    {"Images & Videos", "photo.on.rectangle"},
    {"Documents & Presentations", "doc.richtext"},
    {"Websites & Apps", "server.rack"},
    {"Research & Knowledge", "books.vertical"},
    {"Music & Audio", "music.note"},
    {"Films & Animation", "film"},
    {"Books & Comics", "book.closed"},
    {"Miscellaneous", "tray.full"},
}};

QString WorkspacePlaces::title(WorkspacePlace::Value place)
{
    return words[place].title;
}

QString WorkspacePlaces::symbol(WorkspacePlace::Value place)
{
    return words[place].symbol;
}
