#include "Knowledge/KnowledgeIndex.h"

#include "Formats/Git.h"
#include "Knowledge/BundleFolder.h"
#include "Knowledge/FrontmatterBlock.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QDateTime>
#include <QHash>
#include <QMap>
#include <QRegularExpression>
#include <QSet>
#include <algorithm>

using Knowledge::IndexWords;

static constexpr auto indexName = "index.md", logName = "log.md";

// A text as it can stand in a link: brackets that don't match would end it too early, or never.
static QString inLink(const QString &text)
{
    static const QRegularExpression matching(R"(^([^\[\]\\]|\[[^\[\]\\]*\])*$)"), bracket(R"(([\[\]\\]))");
    const bool isSafe = matching.match(text).hasMatch() && !text.contains("](");
    return isSafe ? text : QString(text).replace(bracket, R"(\\1)");
}

static QString linkOf(const QString &inLink, const QString &path)
{
    static const QRegularExpression special(R"([\s()<>%#?\\"])");
    QString target = path;
    if (special.match(path).hasMatch()) {
        target.clear();
        for (const QChar letter : path)
            target +=
                special.match(letter).hasMatch() ? QString::fromLatin1(QString(letter).toUtf8().toPercentEncoding()) : QString(letter);
    }
    return '[' + inLink + "](" + target + ')';
}

namespace {

struct IndexEntry {
    QString target; // the document's file name, or the folder's with a "/" behind it
    IndexWords words;
    bool isUsed = false;

    QString line() const { return "* " + linkOf(words.title, target) + words.about; }
};

// What a folder's index has to name.
struct IndexedFolder {
    QList<IndexEntry> documents, folders;
};

}

QString Knowledge::link(const QString &text, const QString &path)
{
    return linkOf(inLink(text), path);
}

static IndexWords wordsFor(const KnowledgeDocument &document)
{
    return {inLink(document.title), Text::following(" - ", document.description)};
}

static QString folderOf(const QString &path)
{
    return path.left(std::max<qsizetype>(path.lastIndexOf('/'), 0));
}

// The top folder, and each one that holds a document at any depth.
static QMap<QString, IndexedFolder> indexedFolders(const QList<Knowledge::DocumentFile> &files)
{
    QMap<QString, IndexedFolder> folders{{"", {}}};
    QMap<QString, int> counts;
    for (const Knowledge::DocumentFile &file : files) {
        const QString name = file.path.section('/', -1);
        if (const std::optional<KnowledgeDocument> document = Knowledge::summary(file))
            folders[folderOf(file.id)].documents.append({BundleFolder::composed(name), wordsFor(*document)});
        for (QString folder = folderOf(file.id); !folder.isEmpty(); folder = folderOf(folder))
            ++counts[folder];
    }
    for (const auto &[path, count] : counts.asKeyValueRange()) {
        const QString name = path.section('/', -1);
        folders[path];
        folders[folderOf(path)].folders.append({name + '/', {inLink(name), " - " + Text::counted(count, "document")}});
    }
    return folders;
}

// Where an entry's link leads, without a title that may stand behind it.
static QString targetOf(const QString &written)
{
    static const QRegularExpression form(R"(^<([^>]*)>|^(.*?)(\s+["'].*)?$)");
    const QRegularExpressionMatch match = form.match(written);
    const QString target = Knowledge::decoded(match.captured(1) + match.captured(2));
    return target.startsWith("./") ? target.mid(2) : target;
}

QMap<QString, IndexWords> Knowledge::indexWords(const KnowledgeBundle &bundle, bool wasChangedByHand)
{
    QMap<QString, IndexWords> words;
    for (const KnowledgeDocument &document : summaries(bundle))
        words[document.id.toLower()] = wordsFor(document);
    if (wasChangedByHand)
        for (const auto &[name, text] : Git::textsBefore(":(icase)*.md", bundle.folder).asKeyValueRange())
            words[BundleFolder::composed(name).chopped(3).toLower()] = wordsFor(parsed(text, BundleFolder::composed(name).chopped(3)));
    return words;
}

namespace {

// Brings the index of one folder up to date, line by line.
struct IndexRefresh {
    QList<IndexEntry> entries; // what it has to name; those that it doesn't yet are left in the end
    const QHash<QString, qsizetype> places; // of the entries, by their targets
    const QString folder;
    const QSet<QString> &files; // of the bundle, in small letters
    const QMap<QString, IndexWords> &before;

    QStringList refreshed(const QStringList &old)
    {
        QStringList lines;
        bool isCode = false;
        for (const QString &line : old) {
            if (Text::trimmedOfSpaces(line).startsWith("```"))
                isCode = !isCode;
            if (const std::optional<QString> kept = isCode ? line : refreshed(line))
                lines.append(*kept);
        }
        entries.removeIf([](const IndexEntry &entry) { return entry.isUsed; });
        while (!lines.isEmpty() && Text::trimmedOfSpaces(lines.last()).isEmpty())
            lines.removeLast();
        return lines;
    }

private:
    std::optional<QString> refreshed(const QString &line)
    {
        // A list's sign, perhaps with a box to tick; the link; and what stands behind it.
        static const QRegularExpression form(R"(^(\s*[*-] (?:\[[ xX]\] )?)\[((?:[^\[\]\\]|\\.|\[[^\[\]]*\])*)\]\(([^)]+)\)(.*)$)"),
            count(R"(^ - [\d,]+ documents?$)");
        const QRegularExpressionMatch match = form.match(line);
        if (!match.hasMatch())
            return line;
        const QString sign = match.captured(1), title = match.captured(2), target = targetOf(match.captured(3)), about = match.captured(4);
        const QString id = Knowledge::pathFrom(target.section('#', 0, 0), folder + "/index").toLower();
        const auto known = before.constFind(id.endsWith(".md") ? id.chopped(3) : id);
        if (const auto place = places.constFind(target); place != places.cend()) {
            IndexEntry &entry = entries[*place];
            const IndexWords &now = entry.words, &then = known != before.cend() && !target.endsWith('/') ? *known : now;
            const bool isOwnTitle = title == then.title || title == now.title,
                       isOwnAbout = about == then.about || count.match(about).hasMatch();
            const bool isOwn = isOwnTitle && (isOwnAbout || about.isEmpty()) && !sign.contains('[');
            if (std::exchange(entry.isUsed, true))
                return isOwn ? std::nullopt : std::optional(line);
            if (isOwn)
                return entry.line();
            return sign + (isOwnTitle ? linkOf(now.title, entry.target) : '[' + title + "](" + match.captured(3) + ')') +
                (isOwnAbout && !about.isEmpty() ? now.about : about);
        }
        // What isn't there any more loses its link. A line of the harness's own goes whole.
        static const QRegularExpression elsewhere(R"(^([A-Za-z][\w+.-]*:|/|#|\.\./))");
        if (!id.endsWith(".md") || elsewhere.match(target).hasMatch() || files.contains(id))
            return line;
        const bool isOwnAbout = known != before.cend() && about == known->about;
        if (known != before.cend() && title == known->title && (isOwnAbout || about.isEmpty()) && !sign.contains('['))
            return {};
        return sign + title + (isOwnAbout ? QString() : about);
    }
};

}

void Knowledge::refreshIndexes(const KnowledgeBundle &bundle, const QMap<QString, IndexWords> &before)
{
    QSet<QString> files;
    for (const BundleFolder::File &file : BundleFolder::files(bundle.folder))
        files.insert(file.name.toLower());
    for (const auto &[folder, indexed] : indexedFolders(Knowledge::files(bundle)).asKeyValueRange()) {
        const QString name = folder.isEmpty() ? indexName : folder + '/' + indexName;
        const QString text = BundleFolder::text(bundle.folder, name).value_or("");
        const std::optional<FrontmatterBlock::Document> document = FrontmatterBlock::split(text);
        const QList<IndexEntry> entries = indexed.documents + indexed.folders;
        QHash<QString, qsizetype> places;
        for (qsizetype at = entries.size() - 1; at >= 0; --at)
            places[entries[at].target] = at;
        IndexRefresh refresh{entries, places, folder, files, before};
        QStringList lines = refresh.refreshed((document ? document->body : text).split('\n'));
        if (std::ranges::none_of(lines, [](const QString &line) { return line.startsWith("# "); }))
            lines = QStringList{"# " + (folder.isEmpty() ? bundle.title : folder.section('/', -1)), ""} + lines;
        if (const QString last = lines.last();
            !refresh.entries.isEmpty() && !last.isEmpty() && !last.startsWith('*') && !last.startsWith('-'))
            lines.append("");
        for (const IndexEntry &entry : refresh.entries)
            lines.append(entry.line());
        FrontmatterBlock block = document ? document->block : FrontmatterBlock();
        if (folder.isEmpty())
            block.set("okf_version", {"okf_version: \"0.2\""});
        const QString top = block.entries.isEmpty() ? "" : block.text() + "\n\n";
        BundleFolder::write(bundle.folder, name, (top + lines.join('\n') + '\n').toUtf8());
    }
}

void Knowledge::log(const QString &kind, const QString &text, const KnowledgeBundle &bundle, const QDateTime &time)
{
    const auto trimEnd = [](QStringList &lines) {
        while (!lines.isEmpty() && lines.last().isEmpty())
            lines.removeLast();
    };
    QStringList lines = BundleFolder::text(bundle.folder, logName).value_or("# Log\n").split('\n');
    trimEnd(lines);
    const QString heading = "## " + time.toLocalTime().toString("yyyy-MM-dd"), entry = "* **" + kind + "**: " + text;
    if (qsizetype day = lines.indexOf(heading); day >= 0) {
        ++day;
        lines.insert(day < lines.size() && lines[day].isEmpty() ? day + 1 : day, entry);
    } else {
        const auto isDay = [](const QString &line) { return line.startsWith("## "); };
        day = std::ranges::find_if(lines, isDay) - lines.begin();
        QStringList section{heading, "", entry, ""};
        if (day > 0 && !lines[day - 1].isEmpty())
            section.prepend("");
        lines = lines.mid(0, day) + section + lines.mid(day);
    }
    trimEnd(lines);
    BundleFolder::write(bundle.folder, logName, (lines.join('\n') + '\n').toUtf8());
}

QString Knowledge::index(const KnowledgeBundle &bundle)
{
    if (const std::optional<QString> text = BundleFolder::text(bundle.folder, indexName)) {
        const std::optional<FrontmatterBlock::Document> document = FrontmatterBlock::split(*text);
        return document ? document->body : text->trimmed();
    }
    QStringList lines;
    for (const KnowledgeDocument &document : summaries(bundle))
        lines.append("* " + link(document.title, document.id + ".md") + Text::following(" - ", document.description));
    return lines.join('\n');
}
