/*
 * Finds, reads, writes and removes the chats that lie in folders beside a team's file, and works
 * out who can speak in them and whom a text addresses. Listing and opening go through `kept`,
 * which gives nothing for a missing file but rebuilds a damaged one from the record, so that
 * reading may also write. Writers hold the `writing` lock of the chat's file, and `remove` takes
 * it too, so a chat isn't trashed in the middle of a write.
 */
#include "Sessions/Groups/TeamChats.h"

#include "Formats/Dates.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/RunningWork.h"
#include "Sessions/Groups/TeamChat.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionFile.h"

#include <QDir>
#include <QRegularExpression>
#include <QUuid>

static QString workspaceFolder(const Team &team)
{
    // Drops the last three parts of the path: "/w/teams/red/team.json" gives "/w".
    return team.file.section('/', 0, -4); // less the record, the team's folder and the one of all teams
}

static QString fileIn(const QString &folder)
{
    return folder + "/chat.json";
}

QString TeamChats::folder(const QString &id, const Team &team)
{
    const QString own = team.file.section('/', 0, -2);
    // For a team file "/w/teams/red/team.json" the main chat lies in "/w/teams/red/chat" and
    // another in "/w/teams/red/chats/" with its id. `list` passes an empty id to get the folder of
    // those others.
    return id == mainID ? own + "/chat" : own + "/chats/" + id;
}

ChatRecord TeamChats::record(const QString &id, const Team &team)
{
    return ChatRecord{folder(id, team) + "/record"};
}

Workspace TeamChats::workspace(const Team &team)
{
    // Both sides are resolved before they are compared, so that two spellings of one folder match.
    // If no workspace fits, the current one is used.
    const QString folder = Files::resolved(workspaceFolder(team));
    for (const Workspace &workspace : Workspaces::discover(DataFolder::path()))
        if (Files::resolved(workspace.folder) == folder)
            return workspace;
    return Workspaces::current();
}

static std::optional<TeamChats::Kept> keptIn(const QByteArray &contents)
{
    const std::optional<Json> object = JsonText::read(contents);
    if (!object)
        return {};
    const auto text = [&](const char *name) { return JsonObject::text(*object, name).value_or(""); };
    const auto is = [&](const char *name) { return JsonObject::boolean(*object, name).value_or(false); };
    const std::optional<QDateTime> created = Dates::read(text("created")), updated = Dates::read(text("updated"));
    // Both dates are required: without them the file counts as damaged and `kept` has it rebuilt.
    // Other fields fall back to empty, zero or false.
    if (!created || !updated)
        return {};
    TeamChats::Kept kept{.title = text("title"),
        .created = *created,
        .updated = *updated,
        .count = JsonObject::integer(*object, "count").value_or(0),
        .startedBy = text("startedBy"),
        .agentReplies = JsonObject::integer(*object, "agentReplies").value_or(0),
        .readOutsideContent = is("readOutsideContent"),
        .readPrivateContent = is("readPrivateContent")};
    for (const auto &[handle, count] : JsonObject::object(*object, "heard").items())
        if (count.is_number_integer())
            kept.heard[QString::fromStdString(handle)] = count.get<qint64>();
    return kept;
}

static std::optional<QByteArray> contentsOf(const QString &file)
{
    try {
        return Files::read(file);
    } catch (const Failure &) {
        // A file that can't be read looks like one that isn't there, so it is not rebuilt.
        return {};
    }
}

// A chat whose file was damaged goes on with its record. The file is kept beside the new one.
static std::optional<TeamChats::Kept> restored(const QString &folder)
{
    const QString file = fileIn(folder);
    const std::shared_ptr<SessionFile> shared = SessionFile::at(file);
    const std::lock_guard lock(shared->writing);
    if (const std::optional<QByteArray> contents = contentsOf(file); !contents || keptIn(*contents))
        return contents ? keptIn(*contents) : std::nullopt; // somebody else was faster
    QList<ChatRecord::Entry> said;
    const ChatRecord record{folder + "/record"};
    for (const QString &month : record.months())
        said += record.entries(month);
    // The count has to match the record's entries, as new lines are added on top of it. `heard`
    // stays empty, because the record doesn't tell how far each agent had heard.
    TeamChats::Kept kept{.title = folder.endsWith("/chat") ? TeamChats::mainTitle : TeamChats::newTitle,
        .count = said.size(),
        .readOutsideContent = true, // nobody knows any more
        .readPrivateContent = true};
    if (!said.isEmpty()) {
        kept.created = said.first().at;
        kept.updated = said.last().at;
        kept.startedBy = said.first().from;
        if (kept.title == TeamChats::newTitle)
            kept.title = SavedSession::titleFrom(said.first().text);
    }
    try {
        // The damaged file is moved away first, or the new one would be written over it. If either
        // step fails, the caller gets nothing.
        SavedSession::setAside(file);
        TeamChats::keep(kept, folder);
    } catch (const Failure &) {
        return {};
    }
    return kept;
}

std::optional<TeamChats::Kept> TeamChats::kept(const QString &folder)
{
    const std::optional<QByteArray> contents = contentsOf(fileIn(folder));
    const std::optional<Kept> kept = contents ? keptIn(*contents) : std::nullopt;
    // Only contents that are there but make no sense lead to a rebuild.
    return contents && !kept ? restored(folder) : kept;
}

// Takes no lock itself: `TeamChatFile` and `restored` call it with `writing` held.
void TeamChats::keep(const Kept &kept, const QString &folder)
{
    Json object{{"title", kept.title}, {"created", Dates::written(kept.created)}, {"updated", Dates::written(kept.updated)},
        {"count", kept.count}, {"heard", Json::object()}};
    for (const auto &[handle, count] : kept.heard.asKeyValueRange())
        object["heard"][handle.toStdString()] = count;
    // The number of agents' replies is written only for chats that an agent began; for others it
    // reads back as 0.
    if (!kept.startedBy.isEmpty()) {
        object["startedBy"] = kept.startedBy;
        object["agentReplies"] = kept.agentReplies;
    }
    if (kept.readOutsideContent)
        object["readOutsideContent"] = true;
    if (kept.readPrivateContent)
        object["readPrivateContent"] = true;
    Files::makeFolder(folder);
    Files::write(fileIn(folder), JsonText::pretty(object));
}

static std::optional<TeamChatInfo> infoOf(const QString &id, const Team &team)
{
    const std::optional<TeamChats::Kept> kept = TeamChats::kept(TeamChats::folder(id, team));
    if (!kept)
        return {};
    return TeamChatInfo{.id = id, .title = kept->title, .created = kept->created, .updated = kept->updated, .startedBy = kept->startedBy};
}

QList<TeamChatInfo> TeamChats::list(const Team &team)
{
    QList<TeamChatInfo> chats;
    for (const QString &id : QDir(folder("", team)).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name))
        if (const std::optional<TeamChatInfo> info = infoOf(id, team))
            chats.append(*info);
    // Folders come sorted by name, and the stable sort keeps that order among chats updated at the
    // same moment.
    std::ranges::stable_sort(chats, std::greater(), &TeamChatInfo::updated);
    return chats;
}

std::optional<TeamChatInfo> TeamChats::mainInfo(const Team &team)
{
    return infoOf(mainID, team);
}

QString TeamChats::newID()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

std::shared_ptr<TeamChat> TeamChats::open(const QString &id, const Team &team, const CallerContext &context)
{
    // The id is checked before a path is built from it, so a text that is no id doesn't reach the
    // disk.
    return SavedSession::isID(id) && kept(folder(id, team)) ? begin(team, context, id) : nullptr;
}

std::shared_ptr<TeamChat> TeamChats::begin(const Team &team, const CallerContext &context, const QString &id)
{
    return std::make_shared<TeamChat>(team, id, context);
}

void TeamChats::remove(const QString &id, const Team &team)
{
    if (id == mainID)
        throw Failure("A team's main chat isn't deleted: it goes with the team.");
    if (!SavedSession::isID(id))
        return;
    const QString chat = folder(id, team);
    const std::shared_ptr<SessionFile> shared = SessionFile::at(fileIn(chat));
    const RunningWork::Leaving leaving(chat);
    const std::lock_guard lock(shared->writing);
    Files::trash(chat);
    // Raised while the lock is still held, so a writer that was waiting for it finds the new
    // number.
    ++shared->removals; // whoever still has it open writes nothing more
}

QList<Participant<Agent>> TeamChats::speakers(const Team &team)
{
    QList<Participant<Agent>> speakers = Teams::agents(team, {}, workspaceFolder(team) + "/agents");
    // Brings the lead to the front and leaves the others in their order. A lead who isn't among
    // the agents changes nothing.
    std::ranges::stable_partition(speakers, [&](const Participant<Agent> &speaker) { return speaker.who.handle == team.lead; });
    return speakers;
}

std::optional<Agent> TeamChats::lead(const Team &team)
{
    const QList<Participant<Agent>> speakers = TeamChats::speakers(team);
    // The first speaker is the lead only if the handle fits: with "ana" and "bo" on a team whose
    // lead is "cy", there is none.
    return speakers.isEmpty() || speakers.first().who.handle != team.lead ? std::nullopt : std::optional(speakers.first().who);
}

// Handles have to be given in lower case, as what is found is lowered before the comparison. "Hi
// @Ana-, ask @bo and @ana" gives "ana" and "bo": the hyphen is cut off and the repeat dropped.
// "bob@ana" gives nothing.
QStringList TeamChats::mentions(const QString &text, const QStringList &handles)
{
    // Not behind a letter with its accents, a number or another "@". An emoji ends in a mark too, and is no letter.
    static const QRegularExpression mention(
        R"re((?<![\p{L}\p{N}@])(?<!(?!\x{FE0F})\p{M})@([A-Za-z0-9-]*))re", QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression hyphens("^-+|-+$");
    QStringList found;
    for (auto match = mention.globalMatch(text); match.hasNext();)
        if (const QString handle = match.next().captured(1).toLower().remove(hyphens); handles.contains(handle) && !found.contains(handle))
            found.append(handle);
    return found;
}

QList<TeamChats::Addressed> TeamChats::named(const QString &text, const QStringList &members, const QMap<QString, QString> &leads)
{
    QList<Addressed> named;
    for (const QString &handle : mentions(text, members + leads.keys())) {
        // A member comes before a team of the same handle.
        const Addressed addressed = members.contains(handle) ? Addressed{handle, {}} : Addressed{leads.value(handle), handle};
        // Each agent is addressed once, in the way that came first: if "ana" leads "red", "@red
        // @ana" gives only "ana" for "red", and "@ana @red" only "ana" without a team.
        if (std::ranges::find(named, addressed.handle, &Addressed::handle) == named.end())
            named.append(addressed);
    }
    return named;
}
