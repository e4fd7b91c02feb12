#include "Connectors/Desktop/SpotlightConnector.h"

#include "Connectors/ConnectorInput.h"
#include "Connectors/Desktop/FileFacts.h"
#include "Connectors/Desktop/FileIndex.h"
#include "Connectors/Desktop/NameSearch.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/FileOrigin.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>

static bool isHidden(const QString &path)
{
    const QString home = QDir::homePath() + '/';
    return (path.startsWith(home) ? path.mid(home.size() - 1) : path).contains("/.");
}

namespace {

struct Found {
    QStringList paths;
    bool hasIndex = true;
};

}

// The files of a folder whose names or contents hold every word.
static Found find(const QStringList &words, const QString &folder, bool namesOnly)
{
    const NameSearch names(words);
    Found found{.paths = names.paths(folder)};
    if (namesOnly)
        return found;
    const std::optional<QList<FileIndex::Paths>> index = FileIndex::holding(words);
    found.hasIndex = index.has_value();
    const FileIndex::Paths known(found.paths.begin(), found.paths.end());
    FileIndex::Paths more;
    for (const FileIndex::Paths &paths : index.value_or(QList<FileIndex::Paths>()))
        for (const QString &path : paths) {
            const QString name = path.section('/', -1);
            bool holdsAll = Files::isAtOrIn(path, folder) && !isHidden(path) && !known.contains(path);
            for (qsizetype word = 0; holdsAll && word < words.size(); ++word)
                holdsAll = index->at(word).contains(path) || names.holds(name, word);
            if (holdsAll && QFileInfo::exists(path))
                more.insert(path);
        }
    QStringList sorted(more.begin(), more.end());
    sorted.sort();
    found.paths += sorted;
    return found;
}

static QString described(const QFileInfo &file)
{
    QStringList parts;
    if (file.isDir() && !file.isSymLink())
        parts.append("a folder");
    else if (file.exists())
        parts.append(QLocale().formattedDataSize(file.size(), 1, QLocale::DataSizeSIFormat));
    if (file.lastModified().isValid())
        parts.append("changed " + Text::partsOfTime(file.lastModified(), "yMMMd"));
    return "- " + PathPattern::abbreviated(file.filePath()) + (parts.isEmpty() ? "" : " (" + parts.join(", ") + ')');
}

static ConnectorResult searchFiles(const Json &fields)
{
    const QString query = JsonObject::text(fields, "query").value_or("");
    const QStringList words = Text::words(query);
    if (words.isEmpty())
        throw Failure("query is needed: the words to find.");
    const QString kind = JsonObject::text(fields, "kind").value_or("").toLower();
    if (!kind.isEmpty() && !FileFacts::kinds().contains(kind))
        throw Failure("kind is one of: " + FileFacts::kinds().join(", ") + '.');
    const QString given = JsonObject::text(fields, "folder").value_or("");
    const QString folder = PathPattern::resolved(given.isEmpty() ? "~" : given, QDir::homePath());
    const QString where = PathPattern::abbreviated(folder);
    if (!QFileInfo(folder).isDir())
        throw Failure("There's no folder at " + where + '.');

    auto [paths, hasIndex] = isHidden(folder) ? Found{} : find(words, folder, JsonObject::boolean(fields, "names_only").value_or(false));
    if (!kind.isEmpty())
        paths.removeIf([&](const QString &path) { return !FileFacts::isKind(path, kind); });
    const QString onlyNames = hasIndex ? "" : "(Only names were searched: this " MACHINE " keeps no index of what files say.)";
    if (paths.isEmpty())
        return {.text = "File Search found nothing for “" + query + "” in " + where + ". " +
                (hasIndex ? "(It knows only what it has indexed: a folder it leaves out, or a file just made, won't be found.)"
                          : onlyNames),
            .summary = "None found"};

    std::vector<std::pair<QDateTime, QString>> latest;
    for (const QString &path : paths)
        latest.emplace_back(QFileInfo(path).lastModified(), path);
    std::ranges::stable_sort(latest, std::ranges::greater(), &std::pair<QDateTime, QString>::first);
    const size_t count = std::min<size_t>(latest.size(), ConnectorInput::limit(fields, 30, 100));
    QStringList lines{"Found for “" + query + "” in " + where + ", the latest changed first:"};
    for (size_t at = 0; at < count; ++at)
        lines.append(described(QFileInfo(latest[at].second)));
    if (const size_t left = latest.size() - count)
        lines.append("… and " + QString::number(left) + " others. Narrow the search with more words, a kind or a folder.");
    if (!hasIndex)
        lines.append(onlyNames);
    return {.text = lines.join('\n'), .summary = QString::number(latest.size()) + " found"};
}

static ConnectorResult call(const QString &tool, const Json &fields)
{
    if (tool == "search_files")
        return searchFiles(fields);
    if (tool != "file_details")
        throw Failure("File Search has no tool named " + tool + '.');
    const QString given = JsonObject::text(fields, "path").value_or("");
    if (given.isEmpty())
        throw Failure("path is needed.");
    const QString path = PathPattern::resolved(given, QDir::homePath());
    if (!QFileInfo::exists(path))
        throw Failure("There's nothing at " + PathPattern::abbreviated(path) + '.');
    return {.text = FileFacts::told(path), .summary = "Details", .outsideContent = FileOrigin::isOthers(path)};
}

Connector SpotlightConnector::connector()
{
    return {.name = "spotlight",
        .title = "File Search",
        .description = "Use to find files anywhere on this " MACHINE
                       " by name, by words in them or by kind, when you don't know which folder they're in.",
        .instructions =
            "search_files looks through everything File Search has indexed in the user's home folder, or in the folder named: it finds "
            "words "
            "inside documents (PDFs, Word files, notes kept as files) as well as in names. It gives back paths: read one with read_file or "
            "read_document. In a folder you already know, find_files and search_text are exact where File Search is only as fresh as its "
            "index.",
        .tools = {{.name = "search_files",
                      .description =
                          "Finds files whose name or contents hold every word of `query`, the latest changed first, each with its "
                          "path, size and when it changed. Can be narrowed to a kind of file, to names only, or to one folder.",
                      .inputSchema = R"json({"type": "object", "properties": {
  "query": {"type": "string", "description": "Words to find, in names and contents"},
  "kind": {"type": "string", "enum": [")json" +
                          FileFacts::kinds().join("\", \"") + R"json("]},
  "names_only": {"type": "boolean", "description": "Match file names only, not what files say"},
  "folder": {"type": "string", "description": "Look only in this folder; the home folder if left out"},
  "limit": {"type": "integer", "description": "How many: 30 if left out, at most 100"}
}, "required": ["query"]})json"},
            {.name = "file_details",
                .description =
                    "What File Search knows of one file: its kind, size, dates, where it was downloaded from, authors, title, and a "
                    "picture's or a video's size and length.",
                .inputSchema = R"json({"type": "object", "properties": {"path": {"type": "string"}}, "required": ["path"]})json"}},
        .call = call};
}
