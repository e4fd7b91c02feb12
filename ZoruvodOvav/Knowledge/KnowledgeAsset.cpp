#include "Knowledge/KnowledgeAsset.h"

#include "Formats/Dates.h"
#include "Formats/Frontmatter.h"
#include "Formats/Media/ImageMarkup.h"
#include "Knowledge/BundleFolder.h"
#include "Knowledge/FrontmatterBlock.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QFileInfo>
#include <QRegularExpression>

using Kind = KnowledgeAsset::Kind;

static constexpr auto notesName = "assets.json";
static constexpr qint64 largest = 5'000'000, largestTogether = 200'000'000;

static const QMap<QString, Kind> kinds = [] {
    QMap<QString, Kind> kinds{{"pdf", Kind::PDF}};
    for (const char *ending : {"png", "jpg", "jpeg", "gif", "webp", "svg"})
        kinds[ending] = Kind::Image;
    for (const char *ending : {"csv", "tsv", "json", "txt", "html", "css", "js", "ts", "xml", "yaml", "yml", "swift", "py", "sql"})
        kinds[ending] = Kind::Text;
    return kinds;
}();

static QString megabytes(qint64 bytes)
{
    return QString::number(bytes / 1e6, 'f', 1) + " MB";
}

QString KnowledgeAsset::size() const
{
    return bytes >= 1'000'000 ? megabytes(bytes) : QString::number(std::max<qint64>(bytes / 1000, 1)) + " KB";
}

std::optional<Kind> Knowledge::assetKind(const QString &name)
{
    const qsizetype dot = name.lastIndexOf('.');
    const auto kind = dot > name.lastIndexOf('/') ? kinds.constFind(name.mid(dot + 1).toLower()) : kinds.cend();
    return kind == kinds.cend() ? std::nullopt : std::optional(*kind);
}

QString Knowledge::assetName(const QString &written)
{
    static const QRegularExpression start("^/+");
    return BundleFolder::composed(Text::trimmedOfSpaces(written)).remove(start);
}

using Notes = QMap<QString, QMap<QString, QString>>; // by the asset's name

// Where two computers have noted something, git has put their lines behind one another, and once what both end with, without the signs
// between them. Nothing when anything else is wrong.
static std::optional<Json> merged(const QString &text)
{
    static const QRegularExpression form(R"(^ *("(?:[^"\\]|\\.)*") : (\{|"(?:[^"\\]|\\.)*")(,?)$)"), signs("^[ {},]*$");
    const auto textOf = [](const QString &quoted) { return JsonText::read(quoted.toUtf8()).value_or(Json("")).get<std::string>(); };
    Json assets = Json::object();
    std::vector<std::string> open; // the last asset, and those before it that also have what comes behind its own lines
    bool goesOn = false;
    for (const QString &line : text.split('\n')) {
        const QRegularExpressionMatch match = form.match(line);
        const bool begins = match.captured(2) == "{";
        if (line == "  \"assets\" : {")
            continue;
        if (signs.match(line).hasMatch()) {
            goesOn = false;
            continue;
        }
        if (!match.hasMatch() || (open.empty() && !begins))
            return {};
        if (begins) {
            if (!goesOn)
                open.clear();
            open.push_back(textOf(match.captured(1)));
            assets.emplace(open.back(), Json::object());
        } else {
            for (const std::string &asset : open)
                assets[asset].emplace(textOf(match.captured(1)), textOf(match.captured(2))); // unless it has its own
        }
        goesOn = begins || !match.captured(3).isEmpty();
    }
    return open.empty() ? std::nullopt : std::optional(Json{{"assets", assets}});
}

// Fails when there are notes that can't be understood: writing them anew would lose them.
static Notes notesIn(const char *name, const KnowledgeBundle &bundle)
{
    const QFileInfo file(bundle.folder + '/' + name);
    const Failure notUnderstood("Couldn't read " + file.filePath() + ": it isn't a list of assets.");
    const std::optional<QString> text = BundleFolder::text(bundle.folder, name);
    if (!text && (!file.exists() || file.isSymLink()))
        return {};
    std::optional<Json> json = JsonText::read(text.value_or("").toUtf8());
    if (!json)
        json = merged(text.value_or(""));
    const Json *assets = json ? JsonObject::member(*json, "assets") : nullptr;
    if (!assets || !assets->is_object())
        throw notUnderstood;
    Notes notes;
    for (const auto &[name, note] : assets->items()) {
        const std::optional<QMap<QString, QString>> texts = JsonObject::table(note);
        if (!texts)
            throw notUnderstood;
        notes[BundleFolder::composed(QString::fromStdString(name))] = *texts;
    }
    return notes;
}

static Notes notesOf(const KnowledgeBundle &bundle)
{
    Notes notes = notesIn(notesName, bundle);
    if (QFileInfo::exists(bundle.folder + '/' + Knowledge::privateNotes))
        notes.insert(notesIn(Knowledge::privateNotes, bundle));
    return notes;
}

static void write(const Notes &notes, const char *name, const KnowledgeBundle &bundle)
{
    const std::optional<QString> before = BundleFolder::text(bundle.folder, name);
    if (notes.isEmpty()) {
        if (before)
            BundleFolder::remove(bundle.folder, name);
        return;
    }
    Json assets = Json::object();
    for (const auto &[asset, note] : notes.asKeyValueRange())
        assets[asset.toStdString()] = JsonObject::of(note);
    const QByteArray text = JsonText::pretty({{"assets", assets}});
    if (text == before.value_or("").toUtf8())
        return;
    const Notes old = notesIn(name, bundle);
    const bool losesNone = std::ranges::all_of(old.keys(), [&](const QString &asset) { return notes.value(asset) == old[asset]; });
    (losesNone ? BundleFolder::write : BundleFolder::replace)(bundle.folder, name, text);
}

static void write(const Notes &notes, const KnowledgeBundle &bundle)
{
    const QStringList ignored = Git::ignored(notes.keys(), bundle.folder);
    Notes shared, ours;
    for (const auto &[name, note] : notes.asKeyValueRange())
        (ignored.contains(name) ? ours : shared)[name] = note;
    write(ours, Knowledge::privateNotes, bundle);
    write(shared, notesName, bundle);
}

bool Knowledge::areNotesMerged(const KnowledgeBundle &bundle)
{
    const std::optional<QString> text = BundleFolder::text(bundle.folder, notesName);
    return text && !JsonText::read(text->toUtf8()) && merged(*text);
}

void Knowledge::sortNotes(const KnowledgeBundle &bundle)
{
    try {
        ::write(notesOf(bundle), bundle);
    } catch (const Failure &) {
        // Whoever changes an asset is told what is wrong with them.
    }
}

QList<KnowledgeAsset> Knowledge::assets(const KnowledgeBundle &bundle)
{
    return assetsAmong(BundleFolder::files(bundle.folder), bundle);
}

QList<KnowledgeAsset> Knowledge::assetsAmong(const QList<BundleFolder::File> &files, const KnowledgeBundle &bundle)
{
    Notes notes;
    const auto isNotes = [](const BundleFolder::File &file) { return file.name.compare(notesName, Qt::CaseInsensitive) == 0; };
    try {
        if (std::ranges::any_of(files, isNotes) || QFileInfo::exists(bundle.folder + '/' + privateNotes))
            notes = notesOf(bundle);
    } catch (const Failure &) {
        // They only add words: the files are there without them.
    }
    QList<KnowledgeAsset> assets;
    for (const BundleFolder::File &file : files) {
        const std::optional<Kind> kind = assetKind(file.name);
        if (!kind || file.name == "bundle.json" || file.name == notesName)
            continue;
        const QMap<QString, QString> note = notes.value(file.name);
        assets.append({.name = file.name,
            .kind = *kind,
            .bytes = QFileInfo(file.path).size(),
            .description = note.value("description"),
            .source = note.value("source"),
            .addedBy = note.value("by"),
            .path = file.path,
            .isFromOutside = bundle.isFromOutside || note.contains("from_outside"),
            .isFromPrivate = bundle.isFromPrivate || note.contains("from_private")});
    }
    return assets;
}

std::optional<KnowledgeAsset> Knowledge::asset(const QString &name, const KnowledgeBundle &bundle)
{
    for (const KnowledgeAsset &asset : assets(bundle))
        if (asset.name.compare(assetName(name), Qt::CaseInsensitive) == 0)
            return asset;
    return {};
}

std::optional<QString> Knowledge::problemWithAsset(const QString &name, const KnowledgeBundle &bundle)
{
    if (asset(name, bundle))
        return {}; // what others brought keeps its name
    static const QRegularExpression form("^([a-z0-9-]+/){0,3}[a-z0-9-]+(\\.[^./]*)?\\z");
    if (!form.match(name).hasMatch())
        return "An asset's name is lowercase letters, numbers and hyphens, in up to three folders, with its ending: "
               "assets/line-length.jpg.";
    if (const QString ending = QFileInfo(name).suffix(); !kinds.contains(ending))
        return "A bundle keeps pictures (png, jpg, gif, webp, svg), PDFs, and small text files (" + kinds.keys(Kind::Text).join(", ") +
            "): “" + name + "” ends in none of those.";
    if (name == "bundle.json" || name == notesName)
        return name + " is the bundle's own file: choose another name.";
    return {};
}

std::optional<QString> Knowledge::problemWithSVG(const QByteArray &drawing)
{
    static const QRegularExpression active(
        R"(<\s*([\w.-]+:)?(script|foreignObject)\b|\son[a-z]+\s*=|javascript:)", QRegularExpression::CaseInsensitiveOption);
    const QString text = QString::fromUtf8(drawing);
    if (!text.contains("<svg"))
        return "It isn't an SVG.";
    if (active.match(text).hasMatch())
        return "An SVG kept in a bundle is shapes, pictures and text only: this one has a script, an event handler or a foreignObject in "
               "it.";
    return {};
}

std::optional<QString> Knowledge::problemWithSize(qint64 bytes)
{
    if (bytes == 0)
        return "There's nothing in that file.";
    if (bytes > largest)
        return "An asset holds 5 MB at most: this is " + megabytes(bytes) + ". Make it smaller (a picture can be a JPEG, or fewer pixels).";
    return {};
}

// Fails for a file that a bundle doesn't keep.
static void check(const Knowledge::NewAsset &asset, const KnowledgeBundle &bundle)
{
    const auto failFor = [](const std::optional<QString> &problem) {
        if (problem)
            throw Failure(*problem);
    };
    failFor(Knowledge::problemWithAsset(asset.name, bundle));
    if (asset.description.split(' ', Qt::SkipEmptyParts).size() < 3)
        throw Failure("An asset needs a description: what it shows or holds, in a sentence. It's what a search finds, and what's read to "
                      "decide whether to look at it.");
    failFor(Knowledge::problemWithSize(asset.data.size()));
    const Kind kind = *Knowledge::assetKind(asset.name);
    if (asset.name.endsWith(".svg", Qt::CaseInsensitive))
        failFor(Knowledge::problemWithSVG(asset.data));
    else if (kind == Kind::Text && !asset.data.isValidUtf8())
        throw Failure(asset.name + " is named as a text file, but what's in it isn't text.");
    else if (kind == Kind::Image && !ImageMarkup::size(asset.data))
        throw Failure("That isn't a picture that can be read, though " + asset.name + " is named as one.");
}

// A document whose picture is another one has changed, though its text hasn't.
static void markThoseThatLinkTo(const QString &asset, const KnowledgeBundle &bundle, const QString &author)
{
    for (const Knowledge::DocumentFile &file : Knowledge::files(bundle)) {
        std::optional<FrontmatterBlock::Document> document = FrontmatterBlock::split(Files::textIfReadable(file.path).value_or(""));
        const auto isMeant = [&](const Knowledge::AssetLink &link) { return link.name == asset; };
        if (!document || std::ranges::none_of(Knowledge::assetLinks(document->body, file.id), isMeant))
            continue;
        Knowledge::markChanged(document->block, author);
        Knowledge::writeMarks(document->block, document->body, file.path.mid(bundle.folder.size() + 1), bundle);
    }
}

bool Knowledge::add(const NewAsset &given, const KnowledgeBundle &bundle, const QString &author)
{
    NewAsset asset = given;
    asset.name = assetName(given.name);
    asset.description = Frontmatter::oneLine(given.description);
    check(asset, bundle);
    std::optional<KnowledgeAsset> old;
    change(bundle, [&] {
        Notes notes = notesOf(bundle);
        qint64 together = asset.data.size();
        for (const KnowledgeAsset &other : assets(bundle)) {
            if (other.name.compare(asset.name, Qt::CaseInsensitive) == 0)
                old = other;
            else
                together += other.bytes;
        }
        if (together > largestTogether)
            throw Failure("A bundle's assets hold 200 MB at most together, and this would pass it.");
        const QString name = old ? old->name : asset.name;
        BundleFolder::replace(bundle.folder, name, asset.data);
        QMap<QString, QString> note{
            {"description", asset.description}, {"by", author}, {"at", Dates::written(QDateTime::currentDateTimeUtc())}};
        if (const QString source = Text::trimmedOfSpaces(asset.source); !source.isEmpty())
            note["source"] = source;
        if (asset.isFromOutside)
            note["from_outside"] = "true";
        if (asset.isFromPrivate)
            note["from_private"] = "true";
        notes[name] = note;
        ::write(notes, bundle);
        if (old)
            markThoseThatLinkTo(name, bundle, author);
        return std::optional(Change{old ? "Update" : "Creation", "The asset " + name + ", by " + author + '.',
            (old ? "Update the asset " : "Add the asset ") + name, author});
    });
    return !old;
}

BundleFolder::Removed Knowledge::removeAsset(const QString &name, const KnowledgeBundle &bundle, const QString &author)
{
    BundleFolder::Removed where{};
    change(bundle, [&] {
        Notes notes = notesOf(bundle);
        const std::optional<KnowledgeAsset> asset = Knowledge::asset(name, bundle);
        if (!asset)
            throw Failure("The " + bundle.handle + " bundle has no asset " + assetName(name) + '.');
        where = BundleFolder::remove(bundle.folder, asset->name);
        notes.remove(asset->name);
        ::write(notes, bundle);
        return std::optional(
            Change{"Deletion", "The asset " + asset->name + ", by " + author + '.', "Delete the asset " + asset->name, author});
    });
    return where;
}

QString Knowledge::withoutCode(const QString &body)
{
    const QStringList pieces = body.split("```");
    QStringList outside;
    for (qsizetype at = 0; at < pieces.size(); at += 2)
        outside.append(pieces[at]);
    return outside.join('\n');
}

QList<Knowledge::AssetLink> Knowledge::assetLinks(const QString &body, const QString &document)
{
    static const QRegularExpression link(R"((!?)\[([^\]]*)\]\(([^)#\s]+)(#[^)]*)?\))");
    QList<AssetLink> links;
    for (auto found = link.globalMatch(withoutCode(body)); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        const QString target = match.captured(3);
        if (!target.contains("://") && !target.startsWith("mailto:") && assetKind(target))
            links.append({pathFrom(decoded(target), document), Text::trimmedOfSpaces(match.captured(2)), match.capturedLength(1) > 0});
    }
    return links;
}
