#pragma once

#include <QUrl>
#include <optional>

// What the user types as an address, and what pages are called.
namespace BrowserAddress {

// Nothing for blank text. What is no address becomes a search.
std::optional<QUrl> typed(const QString &text);
QUrl search(const QString &text);
// Whether it reads as the name of a server, perhaps with a port and a path.
bool isHost(const QString &text);

// Where a site has its icon when its pages name none; empty without a site.
QUrl usualIcon(const QUrl &page);

bool isBlank(const QUrl &page);
bool isWeb(const QUrl &page);

// What is shown for a page: its title, or where it is.
QString title(const QString &title, const QUrl &page);

}
