#pragma once

#include <QString>
#include <optional>

// SVG files that show without the pictures that they link to.
namespace SVGEmbed {

// Copies the SVG files of one folder to another, with their linked pictures written into them. Copies whose original is gone are
// removed, with the pictures that were drawn of them. No link may leave the folder `within`. Gives a sentence when that fails; the copies
// made until then stay.
std::optional<QString> embed(const QString &from, const QString &to, const QString &within);

// One text with its pictures in it. Links start at `from`. Fails with a sentence that begins with `name`.
QString embedded(const QString &text, const QString &from, const QString &within, const QString &name);

}
