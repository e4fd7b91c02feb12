#include "Sessions/Saved/ReadMarks.h"

#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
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

static ReadMarks marksIn(const KnowledgeBundle &bundle, const QString &file)
{
    const QString name = file.mid(bundle.folder.size() + 1), last = name.section('/', -1).toLower();
    if (last.endsWith(".md") && last != "index.md" && last != "log.md") {
        const KnowledgeDocument document = Knowledge::summary({name.chopped(3), file}).value_or(KnowledgeDocument());
        return {.outside = document.isFromOutside, .privately = document.isFromPrivate};
    }
    if (const std::optional<KnowledgeAsset> asset = Knowledge::asset(name, bundle))
        return {.outside = asset->isFromOutside, .privately = asset->isFromPrivate};
    const Knowledge::Read all = Knowledge::readIn(bundle); // the indexes and the log have words of each document
    return {.outside = all.outside, .privately = all.privately};
}

ReadMarks ReadMarks::of(const QString &file)
{
    if (const QString path = Files::resolved(file); const std::optional<KnowledgeBundle> bundle = Knowledge::bundleContaining(path))
        return marksIn(*bundle, path);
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
