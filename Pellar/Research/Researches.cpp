/*
 * Builds the list of a workspace's researches from its creations, and finds the chats in which
 * each was done. read() keeps the creations of the form's blueprint, turns their plans and
 * finished stages into steps, and collects the sessions whose logged tool steps worked on them.
 * chats() later turns those sessions into chats that can be opened. Both rely on isOf() to match a
 * tool step with a research, and both go by the current workspace, which ResearchDesk sets with
 * Workspaces::within().
 */
#include "Research/Researches.h"

#include "Creations/Kinds/DeepDive/DeepDive.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Made/Artifacts.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Records/RecordFile.h"
#include "Sessions/AllChats/Activity.h"
#include "Sessions/Saved/MainChat.h"

#include <QDirIterator>
#include <QFileInfo>

// The subject has to stay the first field, because ResearchDesk names a run that has just begun
// after it. read() recognises researches by the blueprint given here.
const Capability &Researches::form()
{
    static const Capability form{"deep-research", "Deep Research", "A subject investigated on the web and kept as a knowledge bundle.",
        "Pellar finds and reads sources on a subject, and writes what they establish as documents in a knowledge bundle, which your agents "
        "search and read in later work. It agrees the direction and the plan with you first, and goes over what it found with you at the "
        "end.",
        "deep-dive", "Research this subject for me and make a new knowledge bundle of what's found, in the workspace's library",
        "Reports, papers or notes to read",
        {
            {"Subject", "What to research, and where its edges are", CapabilityField::Text},
            {"What it's for", "Who will draw on it, and in what kind of work", CapabilityField::Text, {}, "What the bundle is for"},
            {"Questions", "What it must be able to answer, one to a line", CapabilityField::Text, {}, "Questions it must answer"},
            {"Sources", "Any to trust, or to leave out", CapabilityField::Line},
            {"Depth", "", CapabilityField::Choice,
                {"Quick: about ten sources", "Standard: about thirty sources", "Deep: about eighty sources"}},
        }};
    return form;
}

namespace {

struct StageWords {
    QString title;
    // Follows the colon in standing(), hence the small first letter.
    QString doing;
    QString detail; // without a plan
};

}

static StageWords wordsFor(const QString &stage)
{
    static const QMap<QString, StageWords> known{
        {"direction", {"Direction agreed", "agreeing the direction", "The subject, what it's for, its questions and how deep to go"}},
        {"plan", {"Plan agreed", "agreeing the plan", "Which documents to write, and what each answers"}},
        {"investigation", {"Investigation", "investigating", "Sources found and read, and the documents written"}},
        {"review", {"Review agreed", "agreeing the review", "What's solid, what's thin and what wasn't found"}},
        {"library", {"In the library", "adding it to the library", "The knowledge bundle, for your agents to search and read"}},
    };
    // A stage that isn't listed above still gets words from its name: "final-check" is "final
    // check" in standing(), its capitalised form is the title, and the detail stays empty.
    const QString words = QString(stage).replace('-', ' ');
    return known.value(stage, {Text::capitalised(words), words, {}});
}

// With 8 documents planned and 3 of them written, the plan tells of the 8, and the investigation
// of 3 out of 8. Without planned documents, both fall back to their general words.
static QString detailOf(const QString &stage, const QList<ResearchPart> &planned)
{
    const QString documents = Text::counted(planned.size(), "document");
    if (stage == "plan" && !planned.isEmpty())
        return documents + " planned";
    if (stage == "investigation" && !planned.isEmpty())
        return QString("%1 of %2 written").arg(std::ranges::count(planned, true, &ResearchPart::isDone)).arg(documents);
    return wordsFor(stage).detail;
}

QString ListedResearch::standing() const
{
    const auto current = std::ranges::find(steps, false, &ResearchStep::isDone);
    if (current == steps.end())
        return "Finished";
    // The position counts from zero, hence the 1. With direction and plan done, and investigation
    // and review still to come before the library, this gives "Step 3 of 5: investigating".
    return QString("Step %1 of %2: %3").arg(current - steps.begin() + 1).arg(steps.size()).arg(wordsFor(current->id).doing);
}

QList<ResearchStep> Researches::steps(const QStringList &stages, const Progress &progress)
{
    using Standing = ResearchStep::Standing;
    QList<ResearchStep> steps;
    bool canBeCurrent = progress.hasBegun; // the first that isn't done
    const auto add = [&](const QString &id, bool isDone) {
        steps.append({.id = id, .title = wordsFor(id).title, .detail = detailOf(id, progress.planned)});
        // The exchange lets just one step be current. With only the first two of five done, the
        // standings are Done, Done, Current, Waiting, Waiting. For the form, where nothing has
        // begun, no step is current.
        steps.last().standing = isDone ? Standing::Done : std::exchange(canBeCurrent, false) ? Standing::Current : Standing::Waiting;
        if (id == "investigation")
            steps.last().parts = progress.planned;
    };
    const auto isFinished = [&](const QString &stage) { return progress.finished.contains(stage); };
    for (const QString &stage : stages)
        add(stage, isFinished(stage));
    // The bundle may be there while documents are still being written, so it counts as done only
    // when the stages before it are finished, too.
    add("library", progress.isInLibrary && std::ranges::all_of(stages, isFinished));
    return steps;
}

namespace {

// The names of a bundle's documents, in small letters as all who look for one compare them, and when the folders changed that hold them.
struct WrittenNames {
    // Empty when the names must not be used again: isAsBefore() is false then.
    QMap<QString, QDateTime> folders;
    QSet<QString> names;
};

}

// A file or folder that comes, goes or is renamed changes the time of the folder around it, so a
// new subfolder shows in its parent. A folder that is gone has no valid time and differs as well.
// Changes inside a document go unnoticed, which does no harm, as only names are kept.
static bool isAsBefore(const WrittenNames &written)
{
    for (const auto &[folder, changed] : written.folders.asKeyValueRange())
        if (QFileInfo(folder).lastModified() != changed)
            return false;
    return !written.folders.isEmpty();
}

// The documents of a large bundle are listed again only when one came or went.
static QSet<QString> writtenIn(const KnowledgeBundle &bundle)
{
    static std::mutex mutex;
    static QHash<QString, WrittenNames> known; // by the bundle's folder
    {
        // Held for looking up and for storing, but not while the files are listed. Two threads may
        // therefore list the same bundle at once, and the later result stays.
        const std::lock_guard lock(mutex);
        if (const auto found = known.constFind(bundle.folder); found != known.constEnd() && isAsBefore(*found))
            return found->names;
    }
    // The times are taken before the files are listed. A document that comes in between then
    // leaves a newer time than the one kept, and the next call lists again. The other way round it
    // would be missed until the folder changed once more.
    WrittenNames written{.folders = {{bundle.folder, QFileInfo(bundle.folder).lastModified()}}};
    constexpr auto wanted = QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks;
    for (QDirIterator folders(bundle.folder, wanted, QDirIterator::Subdirectories); folders.hasNext();) {
        folders.next();
        written.folders[folders.filePath()] = folders.fileInfo().lastModified();
    }
    for (const Knowledge::DocumentFile &file : Knowledge::files(bundle))
        written.names.insert(file.id.toLower());
    // What is written in the same moment may leave the time of its folder as it is.
    const QDateTime moment = QDateTime::currentDateTime().addSecs(-1);
    // If a folder changed at 10:00:00.4 and the listing ends at 10:00:00.9, the limit is 9:59:59.9
    // and the change is later. The names are still returned, but the next call lists them anew.
    if (std::ranges::any_of(written.folders, [&](const QDateTime &changed) { return changed > moment; }))
        written.folders.clear();
    const std::lock_guard lock(mutex);
    known[bundle.folder] = written;
    return written.names;
}

static QList<ResearchPart> plannedIn(const Json &plan, const std::optional<KnowledgeBundle> &bundle)
{
    const QList<DeepDive::Planned> documents = DeepDive::planned(plan);
    // Without a bundle or planned documents, no folder is looked at.
    const QSet<QString> written = bundle && !documents.isEmpty() ? writtenIn(*bundle) : QSet<QString>();
    QList<ResearchPart> planned;
    // writtenIn() gives names in small letters, so the planned name has to be lowered to match.
    for (const DeepDive::Planned &document : documents)
        planned.append({.title = document.title, .isDone = written.contains(document.name.toLower())});
    return planned;
}

// An earlier creation of the same name has left steps, too.
bool Researches::isOf(const ToolStep &step, const ListedResearch &research)
{
    // The ID is the creation's folder, and its last part is the name to compare: "tides" for
    // "/work/tides". ResearchDesk::inTurn() stamps its steps with the present time, so there the
    // name decides.
    return step.at >= research.created && Artifacts::workedOn(step) == research.id.section('/', -1);
}

static const QSet<QString> tools{"Create", "Stage"};
static constexpr qsizetype mostSteps = 6000;

Researches::Found Researches::read()
{
    Found found;
    // When the blueprint isn't found, the stages stay as Found has them from the start.
    if (const std::optional<Blueprint> blueprint = Blueprints::named(form().blueprint)) {
        found.stages.clear();
        for (const BlueprintStage &stage : blueprint->stages)
            found.stages.append(stage.name);
    }
    for (const Creation &dive : Creations::discover(Creations::folder())) {
        if (dive.blueprint != form().blueprint)
            continue;
        const Json plan = RecordFile::json(dive.folder + "/plan.json");
        const std::optional<KnowledgeBundle> bundle = DeepDive::bundleOf(plan);
        // What is listed here has a folder, so it has begun even when no stage is finished, and
        // its first open step is the current one.
        found.researches.append({.id = dive.folder,
            .title = dive.title,
            .created = dive.created,
            .steps = steps(found.stages,
                {.finished = dive.finished.keys(),
                    .planned = plannedIn(plan, bundle),
                    .isInLibrary = bundle.has_value(),
                    .hasBegun = true}),
            .bundle = bundle ? bundle->key() : QString()});
    }
    // Spares reading the log when there is nothing to match it with.
    if (found.researches.isEmpty())
        return found;
    // One session may have worked on several researches, and one research may span several
    // sessions. Each ID is kept once per research.
    for (const ToolStep &step : Activity::ofWorkspace(Workspaces::current(), tools, mostSteps))
        for (ListedResearch &research : found.researches)
            if (const QString session = step.session.value_or(""); isOf(step, research) && !research.sessions.contains(session))
                research.sessions.append(session);
    // Newest first. Researches of the same time keep the order in which they were discovered.
    std::ranges::stable_sort(found.researches, std::greater(), &ListedResearch::created);
    return found;
}

// All main chats, and those with teams, have the same ID in the workspace's log: their own records tell them apart.
static QList<ResearchChat> mainChats(const ListedResearch &research)
{
    QList<std::pair<QDateTime, ResearchChat>> found; // by when it was worked on there last
    // Takes the first step that matches as the latest, so the steps have to come newest first. A
    // chat without a match is left out.
    const auto look = [&](const ChatKind &chat, const QList<ToolStep> &steps, const QString &session) {
        const auto last =
            std::ranges::find_if(steps, [&](const ToolStep &step) { return step.session == session && Researches::isOf(step, research); });
        if (last != steps.end())
            found.append({last->at, {ChatDescription::of(chat).place, chat}});
    };
    for (const Agent &agent : Agents::discover().all()) {
        // A turn that the end of the program has cut short isn't in the chat's record before the next one.
        const QList<ToolStep> saved = SessionStore(MainChats::folder(agent)).steps(MainChats::id);
        // The log stands before the record, so a match there gives the time, and the record counts
        // only when the log has none.
        look(AgentsMainChat{agent}, Activity::ofAgent(agent, tools, mostSteps, SessionStore()) + saved, MainChats::id);
    }
    for (const Team &team : Teams::discover().teams) {
        const QList<ToolStep> steps = Activity::ofTeam(team, tools, mostSteps);
        QStringList chats;
        // A team's steps come from several chats mixed together, so each chat is looked at when
        // its ID first turns up.
        for (const ToolStep &step : steps)
            if (const QString chat = step.session.value_or(""); !chats.contains(chat)) {
                chats.append(chat);
                look(TeamsChat{.team = team, .id = chat}, steps, chat);
            }
    }
    // The order decides what the user sees: ResearchDesk::findChat() takes the first of these
    // chats that it can open.
    std::ranges::stable_sort(found, std::greater(), [](const auto &chat) { return chat.first; });
    QList<ResearchChat> chats;
    for (const auto &[at, chat] : found)
        chats.append(chat);
    return chats;
}

QList<ResearchChat> Researches::chats(const ListedResearch &research)
{
    QList<ResearchChat> chats;
    for (const QString &session : research.sessions) {
        // This one ID stands for the main chats of all agents and the chats of all teams, so it
        // may add several chats or none. read() keeps each ID once, so they aren't searched twice.
        if (session == MainChats::id) {
            chats += mainChats(research);
            continue;
        }
        const std::optional<SessionInfo> info = SessionStore().info(session);
        // Without a record there is only the place. ResearchDesk::open() can then show the chat
        // just when it is open somewhere.
        if (!info)
            chats.append({.place = {InboxPlace::Kind::Session, session}, .saved = {}});
        else if (info->project.isEmpty()) // a project's may have a creation of the same name
            chats.append({.place = {InboxPlace::Kind::Session, session}, .saved = SavedChat{.info = *info}});
    }
    return chats;
}
