#include "Creations/Kinds/DeepDive/DiveOthers.h"
#include "Platform/Json.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Frontmatter.h"
#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Knowledge/KnowledgeIndex.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QRegularExpression>

using SharedChecks::text;

// A file that can't be read is reported by the checks.
static std::optional<Json> objectIn(const QString &name, const QString &folder)
{
    try {
        return StageChecks::object(name, folder);
    } catch (const Failure &) {
        return {};
    }
}

// `own` are documents that the bundle has from the dive, in small letters.
static void writeInventory(const KnowledgeBundle &bundle, const QSet<QString> &own, const QString &to)
{
    Json documents = Json::object(), assets = Json::array();
    for (const Knowledge::DocumentFile &file : Knowledge::files(bundle))
        if (!own.contains(file.id.toLower()))
            documents[file.id.toStdString()] = DeepDive::fingerprint(file.path);
    for (const KnowledgeAsset &asset : Knowledge::assets(bundle))
        assets.push_back(asset.name);
    const QString snapshot = Knowledge::history(bundle, 1).value(0).id;
    Files::write(to, JsonText::pretty({{"bundle", bundle.key()}, {"documents", documents}, {"assets", assets}, {"snapshot", snapshot}}));
}

static std::optional<KnowledgeBundle> bundleIn(const QString &plan, const Creation &creation)
{
    return DeepDive::bundleOf(objectIn(plan, creation.folder).value_or(Json()));
}

static bool isOf(const KnowledgeBundle &bundle, const QString &inventory, const Creation &creation)
{
    return text(objectIn(inventory, creation.folder).value_or(Json()), "bundle") == bundle.key();
}

void DeepDive::takeInventory(const StageStep &step, const Creation &creation)
{
    const std::optional<KnowledgeBundle> bundle = bundleIn(step.words[0], creation);
    if (bundle && !isOf(*bundle, step.words[1], creation)) // else the first one stays: the dive has changed the bundle since
        writeInventory(*bundle, {}, creation.folder + '/' + step.words[1]);
}

void DeepDive::renewInventory(const StageStep &step, const Creation &creation)
{
    const std::optional<KnowledgeBundle> bundle = bundleIn(step.words[0], creation);
    if (!bundle || !isOf(*bundle, step.words[1], creation))
        return;
    QSet<QString> own(reviewDocuments.begin(), reviewDocuments.end());
    for (const Planned &document : planned(*objectIn(step.words[0], creation.folder)))
        own.insert(document.name.toLower());
    for (const QString &old : inventory(step.words[1], creation.folder).value_or(Inventory()).documents.keys())
        own.remove(old.toLower());
    writeInventory(*bundle, own, creation.folder + '/' + step.words[1]);
}

// What the dive did to the bundle, in a sentence.
static QString summary(const QList<Knowledge::DocumentFile> &files, const QMap<QString, QString> &before)
{
    int added = 0;
    QStringList changed;
    for (const Knowledge::DocumentFile &file : files) {
        const auto old = before.constFind(file.id);
        if (file.id == "sources")
            continue;
        if (old == before.cend())
            ++added;
        else if (*old != DeepDive::fingerprint(file.path))
            changed.append(file.id);
    }
    QString text = "This dive added " + Text::counted(added, "document");
    if (!before.isEmpty())
        text += " to the " + QString::number(before.size()) + " the bundle had";
    if (!changed.isEmpty())
        text +=
            QString(", and changed %1 that %2 there: ").arg(changed.size()).arg(changed.size() == 1 ? "was" : "were") + changed.join(", ");
    return text + ". The bundle's list of sources (`sources`), which the harness writes, isn't counted or shown here.\n";
}

static QString sentence(const QString &text)
{
    return text + (text.isEmpty() || text.endsWith('.') || text.endsWith('?') || text.endsWith('!') ? "" : ".");
}

static QString listOf(const QList<KnowledgeAsset> &assets)
{
    QStringList lines;
    for (const KnowledgeAsset &asset : assets)
        lines.append("- `" + asset.name + "` (" + asset.size() + "): " + sentence(asset.description) +
            (asset.source.isEmpty() ? "" : " From " + asset.source + '.'));
    return "\nIt keeps " + Text::counted(assets.size(), "asset") + " beside its documents, which this file links to but doesn't hold:\n\n" +
        lines.join('\n') + '\n';
}

static QString sectionOf(const KnowledgeDocument &document)
{
    QString text = "\n\n---\n\n## " + document.title + " (`" + document.id + "`)\n\n" + document.type +
        Text::following(". ", sentence(document.description));
    if (!document.sources.isEmpty())
        text += " Rests on " + Text::counted(document.sources.size(), "source") + '.';
    if (!document.staleAfter.isEmpty())
        text += " To be checked again after " + document.staleAfter.left(10) + '.';
    return text + "\n\n" + document.body;
}

void DeepDive::digest(const StageStep &step, const Creation &creation)
{
    const Json plan = objectIn(step.words[0], creation.folder).value_or(Json());
    const std::optional<KnowledgeBundle> bundle = bundleOf(plan);
    if (!bundle)
        return;
    QStringList names{"overview"};
    for (const Planned &document : planned(plan))
        names.append(document.name);
    names.append("open-questions");
    const QList<Knowledge::DocumentFile> files = Knowledge::files(*bundle);
    const Inventory before = inventory(step.words[2], creation.folder).value_or(Inventory());
    const DiveOthers others(*bundle, before, creation);
    const bool isOver = isFinished(creation);
    QList<Knowledge::DocumentFile> ours = files;
    ours.removeIf([&](const Knowledge::DocumentFile &file) {
        return !names.contains(file.id, Qt::CaseInsensitive) && (isOver || others.changedDocument(file.id));
    });

    QString text = "# " + bundle->title + "\n\nThe " + bundle->key() +
        " knowledge bundle as it stood when this was written: " + bundle->description + "\n\n" + summary(ours, before.documents);
    if (const QList<KnowledgeAsset> assets = Knowledge::assets(*bundle); !assets.isEmpty())
        text += listOf(assets);
    for (const QString &name : names) {
        const auto isMeant = [&](const Knowledge::DocumentFile &file) { return file.id.compare(name, Qt::CaseInsensitive) == 0; };
        if (const auto file = std::ranges::find_if(files, isMeant); file != files.end())
            if (const std::optional<KnowledgeDocument> document = Knowledge::document(*file))
                text += sectionOf(*document);
    }
    Files::write(creation.folder + '/' + step.words[1], (text + '\n').toUtf8());
}

namespace {

// The list of sources as the bundle has it: each entry without its documents, by its address, and whatever others wrote beside them.
struct OldSources {
    explicit OldSources(const QString &body);

    QMap<QString, QString> entries;
    QString text;
};

}

static const QString listBegins = "Everything this bundle's documents rest on, ",
                     listEnds =
                         ", each with the documents that use it. The list is written by the harness from the documents' own sources.",
                     usedBy = " Used by: ";

OldSources::OldSources(const QString &body)
{
    // The address of an encyclopedia may hold brackets, and even end in one.
    static const QRegularExpression link(R"(\]\((https?:\S+?)\)(?=[.,;:]?(\s|$)))");
    QStringList others;
    for (const QString &line : body.split('\n')) {
        const std::optional<QString> address = line.startsWith("- [") ? DeepDive::address(link.match(line).captured(1)) : std::nullopt;
        if (address)
            entries[*address] = line.section(usedBy, 0, 0);
        const bool isOurs = line.startsWith("- [") ? line.contains(usedBy + '[') : line.startsWith(listBegins) && line.endsWith(listEnds);
        if (!isOurs)
            others.append(line);
    }
    text = others.join('\n').trimmed();
}

// How the sources file describes a source.
static QString entryOf(const Json &source)
{
    const auto line = [&](const char *key) { return Frontmatter::oneLine(text(source, key)); };
    const QString kind = line("kind"), note = line("note");
    QStringList facts{line("publisher"), line("date"), kind.isEmpty() ? kind : kind + " source"};
    facts.removeAll("");
    return '[' + line("title").replace(']', ')').replace('[', '(') + "](" + line("url") + ")." +
        (facts.isEmpty() ? QString() : ' ' + facts.join(", ") + '.') + Text::following(" ", note) +
        (note.isEmpty() || note.endsWith('.') ? "" : ".");
}

void DeepDive::listSources(const StageStep &step, const Creation &creation)
{
    const std::optional<Json> plan = objectIn(step.words[0], creation.folder), sources = objectIn(step.words[1], creation.folder);
    const std::optional<KnowledgeBundle> bundle = plan && sources ? bundleOf(*plan) : std::nullopt;
    if (!bundle)
        return;
    QMap<QString, QString> listed;
    for (const Json &source : SharedChecks::items(*sources, "sources"))
        if (const std::optional<QString> address = DeepDive::address(text(source, "url")))
            listed[*address] = "- " + entryOf(source);

    QMap<QString, QStringList> documents; // by the address that they rest on
    QMap<QString, QString> written; // as the first of them has it
    for (const KnowledgeDocument &document : Knowledge::summaries(*bundle))
        for (const QString &source : document.id == "sources" ? QStringList() : document.sources)
            if (const std::optional<QString> address = DeepDive::address(source)) {
                documents[*address].append(Knowledge::link(document.title, '/' + document.id + ".md"));
                if (!written.contains(*address))
                    written[*address] = source;
            }
    if (documents.isEmpty())
        return;

    const std::optional<KnowledgeDocument> old = Knowledge::document("sources", *bundle);
    const OldSources before(old ? old->body : "");
    QStringList lines;
    for (const auto &[address, users] : documents.asKeyValueRange()) {
        const QString source = written[address], bare = "- [" + source + "](" + source + ").";
        lines.append(listed.value(address, before.entries.value(address, bare)) + usedBy + users.join(", ") + '.');
    }
    std::ranges::sort(lines, {}, [](const QString &line) { return std::pair(line.toLower(), line); });

    const QString body = (before.text.isEmpty() ? "" : before.text + "\n\n") + listBegins + Text::counted(lines.size(), "source") +
        listEnds + "\n\n" + lines.join('\n');
    if (old && old->body == body)
        return;
    // What others wrote about their own list stays, too.
    const auto kept = [&](QString KnowledgeDocument::*field, const char *usual) {
        return old && !((*old).*field).isEmpty() ? (*old).*field : QString(usual);
    };
    Knowledge::write({.type = kept(&KnowledgeDocument::type, "Reference"),
                         .title = kept(&KnowledgeDocument::title, "Sources"),
                         .description = kept(&KnowledgeDocument::description,
                             "Every source this bundle's documents rest on, and which documents use each."),
                         .tags = old && !old->tags.isEmpty() ? QStringList() : QStringList("sources"),
                         .body = body,
                         .read = Knowledge::readIn(*bundle)},
        "sources", *bundle, "harness");
}
