#include "Sessions/Saved/ReadMarks.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

// Whether a record or a line says so of itself. In what was said, the quotes would have a backslash before them.
static bool says(const QByteArray &contents, const QByteArray &name)
{
    const QByteArray wanted = '"' + name + '"';
    for (qsizetype at = 0; (at = contents.indexOf(wanted, at)) >= 0; at += wanted.size())
        if (contents.mid(at + wanted.size(), 20).simplified().replace(' ', "").startsWith(":true"))
            return true;
    return false;
}

ReadMarks ReadMarks::of(const QString &file)
{
    const bool isTurn = file.endsWith(".turn");
    if (!isTurn && !file.endsWith(".json") && !file.endsWith(".jsonl"))
        return {};
    try {
        const QByteArray contents = Files::read(file).value_or("");
        if (isTurn)
            return {.outside = says(contents, "outside"), .privately = says(contents, "private")};
        return {.outside = says(contents, "readOutsideContent") || says(contents, "readWeb"),
            .privately = says(contents, "readPrivateContent")};
    } catch (const Failure &) {
        return {};
    }
}
