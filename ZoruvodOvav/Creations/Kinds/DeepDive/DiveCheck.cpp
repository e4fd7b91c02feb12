#include "Creations/Kinds/DeepDive/DiveOthers.h"
#include "Platform/Json.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Words.h"
#include "Knowledge/FrontmatterBlock.h"
#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Failure.h"
#include "Platform/Task.h"
#include "Platform/Text.h"

#include <QRegularExpression>

using SharedChecks::text;

namespace {

// Holds a bundle against the plan, the list of sources and what was there before. Documents are known by their names in small letters.
class BundleCheck {
public:
    struct Names {
        QString plan, sources;
    };
    struct Before {
        DeepDive::Inventory inventory;
        DiveOthers others; // who have worked in the bundle since
    };
    BundleCheck(const KnowledgeBundle &bundle, const Json &plan, const Json &sources, const Names &names, const Before &before) :
        bundle_(bundle), plan_(plan), sources_(sources), names_(names), before_(before), planned_(DeepDive::planned(plan)),
        assets_(Knowledge::assets(bundle))
    {
        for (const KnowledgeAsset &asset : assets_)
            assetNames_.insert(asset.name.toLower());
        for (const Knowledge::DocumentFile &file : Knowledge::files(bundle))
            if (const QString name = file.id.toLower(); !paths_.contains(name)) {
                paths_.insert(name, file.path);
                files_.append({name, file.path});
            }
        std::ranges::sort(files_, {}, &Knowledge::DocumentFile::id);
        planned_.removeIf([&](const DeepDive::Planned &document) { // nobody writes again what another has taken out
            return !paths_.contains(document.name.toLower()) && before_.others.changedDocument(document.name);
        });
        for (const DeepDive::Planned &document : planned_)
            plans_[document.name.toLower()] = document;
    }

    void checkSources();
    void checkDocuments();
    void checkAssets(bool isReview);
    // What happened to documents that the dive doesn't change. It reads them all, and may do so beside the other checks.
    QStringList problemsOfOthers() const;
    void checkReview();

    QStringList problems;

private:
    void checkSource(const Json &source, qsizetype number);
    void checkLinks(const KnowledgeDocument &document, bool isOurs);
    void checkPlanned(const KnowledgeDocument &document, bool revises);
    QStringList sourcesBefore(const QString &id) const;
    void checkUse();

    const KnowledgeBundle &bundle_;
    const Json &plan_, &sources_;
    const Names names_;
    const Before &before_;
    QList<DeepDive::Planned> planned_;
    const QList<KnowledgeAsset> assets_;
    QHash<QString, DeepDive::Planned> plans_; // the same, by name
    QSet<QString> assetNames_;
    QList<Knowledge::DocumentFile> files_; // by name
    QHash<QString, QString> paths_; // the same
    QStringList missing_; // planned documents

    QMap<QString, QString> titles_; // of the listed sources, by address
    QSet<QString> restedOn_; // addresses
    QSet<QString> linked_, linkedAssets_; // from other documents
};

}

// The first names of a long list.
static QString listed(const QStringList &names, qsizetype most, const QString &ifMore)
{
    return names.mid(0, most).join(", ") + (names.size() > most ? ifMore : "");
}

void BundleCheck::checkSource(const Json &source, qsizetype number)
{
    static const QStringList kinds{"primary", "secondary", "data", "opinion"};
    const QString title = text(source, "title"), url = text(source, "url"), kind = text(source, "kind"),
                  label = names_.sources + ": source " + QString::number(number) +
        (title.isEmpty() ? QString() : " (“" + Text::first(title, 40) + "”)");
    if (title.isEmpty())
        problems.append(label + " needs a “title”.");
    const std::optional<QString> address = DeepDive::address(url);
    if (!address) {
        problems.append(label + " needs a “url”: the web address it was read at.");
        return;
    }
    if (titles_.contains(*address))
        problems.append(names_.sources + ": " + Text::first(url, 80) + " is listed twice.");
    titles_[*address] = title;
    if (!kind.isEmpty() && !kinds.contains(kind))
        problems.append(label + "'s kind is “" + kind + "”; it's one of " + kinds.join(", ") + '.');
}

void BundleCheck::checkSources()
{
    const QList<Json> sources = SharedChecks::items(sources_, "sources");
    if (sources.size() < 3)
        problems.append(
            names_.sources + " needs “sources”: everything that was read and used, each with a “title” and a “url”, three or more.");
    for (qsizetype at = 0; at < sources.size(); ++at)
        checkSource(sources[at], at + 1);
}

void BundleCheck::checkLinks(const KnowledgeDocument &document, bool isOurs)
{
    static const QRegularExpression link(R"(\]\(([^)#\s]+\.md)(#[^)]*)?\))");
    if (!document.body.contains("]("))
        return;
    for (auto found = link.globalMatch(Knowledge::withoutCode(document.body)); found.hasNext();) {
        const QString target = found.next().captured(1);
        if (target.contains("://"))
            continue;
        const QString name = Knowledge::normalized(Knowledge::pathFrom(Knowledge::decoded(target), document.id)).toLower();
        if (name != document.id && document.id != "sources")
            linked_.insert(name);
        if (isOurs && !paths_.contains(name))
            problems.append(document.id + " links to " + target + ", which isn't in the bundle. Write it, or take the link out.");
    }
    for (const Knowledge::AssetLink &asset : Knowledge::assetLinks(document.body, document.id)) {
        linkedAssets_.insert(asset.name.toLower());
        if (isOurs && !assetNames_.contains(asset.name.toLower()))
            problems.append(document.id + " links to the asset " + asset.name +
                ", which isn't in the bundle. Add it (write_knowledge with asset and from), or take the link out.");
        else if (isOurs && asset.isPicture && asset.text.isEmpty())
            problems.append(document.id + " shows " + asset.name +
                " without saying what it is: put a few words in the square brackets, for a reader who can't see it.");
    }
}

// What a document of the bundle rested on when the dive began.
QStringList BundleCheck::sourcesBefore(const QString &id) const
{
    const QString &snapshot = before_.inventory.snapshot, path = paths_.value(id).mid(bundle_.folder.size() + 1);
    if (snapshot.isEmpty())
        return {};
    try {
        const QString old = Git::run({"show", snapshot + ':' + path}, bundle_.folder);
        const std::optional<FrontmatterBlock::Document> parts = FrontmatterBlock::split(old);
        return parts ? parts->block.sources() : QStringList();
    } catch (const Failure &) {
        return {};
    }
}

// A revised document stays as short as it was, and its old sources are nothing that the dive has read.
void BundleCheck::checkPlanned(const KnowledgeDocument &document, bool revises)
{
    constexpr qsizetype fewestWords = 120;
    if (const qsizetype words = Words::written(document.body).size(); words < fewestWords && !revises)
        problems.append(document.id + " is " + QString::number(words) +
            " words: too little to be a document a session can rely on. Say what's known, with what it rests on, or fold it into another "
            "and take it out of the plan.");
    if (document.description.isEmpty())
        problems.append(document.id + " needs a description: the line a search shows.");
    if (document.sources.isEmpty())
        problems.append(
            document.id + " doesn't say what it rests on: write it again with its sources (the addresses it was written from).");
    QStringList unlisted = document.sources;
    unlisted.removeIf([&](const QString &source) {
        const std::optional<QString> address = DeepDive::address(source);
        return !address || titles_.contains(*address);
    });
    if (!unlisted.isEmpty() && revises)
        unlisted.removeIf([old = sourcesBefore(document.id)](const QString &source) { return old.contains(source); });
    if (!unlisted.isEmpty())
        problems.append(document.id + " rests on " + listed(unlisted, 3, " and " + QString::number(unlisted.size() - 3) + " more") +
            (unlisted.size() == 1 ? ", which isn't in " : ", which aren't in ") + names_.sources + ". Add what was read there.");
}

void BundleCheck::checkDocuments()
{
    for (const DeepDive::Planned &document : planned_)
        if (!paths_.contains(document.name.toLower()))
            missing_.append(document.name);
    if (missing_.size() == 1)
        problems.append("This planned document isn't in the " + bundle_.key() + " bundle yet: " + missing_[0] + '.');
    else if (!missing_.isEmpty())
        problems.append(QString("These %1 planned documents aren't in the ").arg(missing_.size()) + bundle_.key() +
            " bundle yet: " + listed(missing_, 15, ", …") + '.');

    for (const Knowledge::DocumentFile &file : files_) {
        const std::optional<KnowledgeDocument> document = Knowledge::document(file);
        if (!document)
            continue;
        for (const QString &source : document->sources)
            if (const std::optional<QString> address = DeepDive::address(source))
                restedOn_.insert(*address);
        const auto plan = plans_.constFind(file.id);
        const bool isPlanned = plan != plans_.cend();
        checkLinks(*document, isPlanned || DeepDive::reviewDocuments.contains(file.id));
        if (isPlanned && !before_.others.changedDocument(file.id))
            checkPlanned(*document, plan->revises);
    }
    if (missing_.isEmpty())
        checkUse();
}

void BundleCheck::checkUse()
{
    QStringList unused;
    for (const auto &[address, title] : titles_.asKeyValueRange())
        if (!restedOn_.contains(address))
            unused.append(title.isEmpty() ? address : title);
    if (unused.isEmpty())
        return;
    unused.sort();
    for (QString &title : unused)
        title = "“" + Text::first(title, 50) + "”";
    problems.append("No document rests on " +
        (unused.size() == 1 ? QString("this source") : "these " + QString::number(unused.size()) + " sources") + " in " + names_.sources +
        ": " + listed(unused, 8, ", …") + ". Name each in the sources of the documents that used it, or take it out.");
}

void BundleCheck::checkAssets(bool isReview)
{
    const bool mayBeTaken = text(plan_, "assets") == "sources";
    for (const KnowledgeAsset &asset : assets_) {
        if (asset.addedBy.isEmpty() || before_.inventory.assets.contains(asset.name) || before_.others.added(asset))
            continue;
        const QString source = Text::first(asset.source, 80);
        const std::optional<QString> address = DeepDive::address(asset.source);
        if (!source.isEmpty() && !mayBeTaken)
            problems.append("The asset " + asset.name + " was taken from a source (" + source +
                "), and this dive's assets are to be made for it (“assets”: “own”). Make an example of your own in its place, or ask the "
                "user to allow pictures from sources.");
        else if (address && !titles_.contains(*address))
            problems.append("The asset " + asset.name + " comes from " + source + ", which isn't in " + names_.sources + ". Add it there.");
        if (isReview && !linkedAssets_.contains(asset.name.toLower()))
            problems.append(
                "No document links to the asset " + asset.name + ". Link it where it helps, or take it out (remove_knowledge with asset).");
    }
}

QStringList BundleCheck::problemsOfOthers() const
{
    QStringList problems;
    QSet<QString> ours(DeepDive::reviewDocuments.begin(), DeepDive::reviewDocuments.end());
    for (const DeepDive::Planned &document : planned_)
        if (document.revises)
            ours.insert(document.name.toLower());
    for (const auto &[id, fingerprint] : before_.inventory.documents.asKeyValueRange()) {
        const QString name = id.toLower();
        if (ours.contains(name) || before_.others.changedDocument(id))
            continue;
        const auto path = paths_.constFind(name);
        if (path == paths_.cend())
            problems.append(id + " was in the bundle before this dive and is gone. A deep dive adds to a bundle: put it back.");
        else if (DeepDive::fingerprint(*path) != fingerprint)
            problems.append(id +
                " was in the bundle before this dive and has been changed, which the plan the user approved doesn't say. Go back to the "
                "plan "
                "(open_creation with reopen: \"plan\"), add it as a revision, and have it approved.");
    }
    return problems;
}

void BundleCheck::checkReview()
{
    if (!missing_.isEmpty())
        return;
    if (!paths_.contains("overview"))
        problems.append("The bundle needs its “overview” document: the way in: what the bundle covers, and which document answers which "
                        "question, with a link to each.");
    if (!paths_.contains("open-questions"))
        problems.append("The bundle needs its “open-questions” document: what the sources didn't answer, or disagree on.");
    QStringList unlinked;
    for (const DeepDive::Planned &document : planned_)
        if (!linked_.contains(document.name.toLower()))
            unlinked.append(document.name);
    if (paths_.contains("overview") && !unlinked.isEmpty())
        problems.append("Nothing links to " + listed(unlinked, 10, ", …") +
            ". Link each from the overview (as [title](/name.md)), so a reader finds it.");
}

QStringList DeepDive::checkBundle(const StageCheck &check, const Creation &creation)
{
    const BundleCheck::Names names{check.paths[0], check.paths[1]};
    const Json plan = StageChecks::object(names.plan, creation.folder), sources = StageChecks::object(names.sources, creation.folder);
    const std::optional<KnowledgeBundle> bundle = bundleOf(plan);
    if (!bundle)
        return {names.plan + " names the bundle “" + text(plan, "bundle") + "”, which isn't there any more."};
    const Inventory inventory = DeepDive::inventory(check.paths[2], creation.folder).value_or(Inventory());
    const BundleCheck::Before before{inventory, DiveOthers(*bundle, inventory, creation)};
    const bool isReview = !check.option.isEmpty();

    const bool isOver = isFinished(creation);
    BundleCheck work(*bundle, plan, sources, names, before);
    Task others([&] { return isOver ? QStringList() : work.problemsOfOthers(); });
    work.checkSources();
    work.checkDocuments();
    if (!isOver)
        work.checkAssets(isReview);
    work.problems += others.get();
    if (isReview)
        work.checkReview();
    return StageChecks::limited(work.problems);
}
