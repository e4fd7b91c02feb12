#include "Sessions/SessionStore.h"

#include "Formats/Discard.h"
#include "Providers/Providers.h"
#include "Records/Workspace.h"
#include "Sessions/ActivityLog.h"
#include "Sessions/OutsideHooks.h"
#include "Sessions/Session.h"
#include "Sessions/SessionFile.h"

#include <QDir>
#include <algorithm>

SessionStore::SessionStore(const QString &folder, const std::optional<QString> &logs, bool trashes) :
    folder(folder), logs(logs.value_or(folder.section('/', 0, -2) + "/logs")), trashes(trashes)
{
}

QString SessionStore::defaultFolder()
{
    return Workspaces::current().folder + "/sessions";
}

ActivityLog SessionStore::log() const
{
    return ActivityLog{logs};
}

QString SessionStore::file(const QString &id) const
{
    if (!SavedSession::isID(id))
        throw NotASavedSession(id.section('/', -1) + ".json isn't a saved session.");
    return folder + '/' + id + ".json";
}

namespace {

struct File {
    QString name;
    Files::Stamp stamp;
};

// What a file holds, as long as it stays as it is.
struct Known {
    Files::Stamp stamp{};
    std::optional<SessionInfo> info{}; // absent: it isn't a saved session, or can't be read
    QList<ToolStep> steps{};
};

}

// Chats are long and lists are shown often, so no file is read twice. By folder and name.
static std::mutex knownMutex;
static QHash<QString, QHash<QString, Known>> knownFiles;

static Known read(const QString &folder, const File &file)
{
    {
        const std::lock_guard lock(knownMutex);
        if (const Known known = knownFiles[folder].value(file.name); known.stamp == file.stamp)
            return known;
    }
    Known known{.stamp = file.stamp};
    try {
        const SavedSession saved = SavedSession::read(folder + '/' + file.name);
        known = {.stamp = saved.stamp.value_or(file.stamp), .info = saved.info, .steps = saved.steps};
    } catch (const Failure &) {
    }
    const std::lock_guard lock(knownMutex);
    return knownFiles[folder][file.name] = known;
}

static QList<File> filesIn(const QString &folder)
{
    QList<File> files;
    QSet<QString> names;
    for (const QString &name : QDir(folder).entryList({"*.json"}, QDir::Files | QDir::Hidden | QDir::CaseSensitive, QDir::Name))
        if (const std::optional<Files::Stamp> stamp = Files::stamp(folder + '/' + name)) {
            files.append({name, *stamp});
            names.insert(name);
        }
    const std::lock_guard lock(knownMutex);
    knownFiles[folder].removeIf([&](const auto &known) { return !names.contains(known.key()); });
    return files;
}

static QList<SessionInfo> infos(const QString &folder, const QList<File> &files)
{
    QList<SessionInfo> infos;
    for (const File &file : files)
        if (const std::optional<SessionInfo> info = read(folder, file).info)
            infos.append(*info);
    return infos;
}

static QList<SessionInfo> latestFirst(QList<SessionInfo> infos)
{
    std::ranges::stable_sort(infos, std::greater{}, &SessionInfo::updated);
    return infos;
}

QList<SessionInfo> SessionStore::list() const
{
    return latestFirst(infos(folder, filesIn(folder)));
}

QList<SessionInfo> SessionStore::list(const Agent &agent) const
{
    QList<SessionInfo> sessions = list();
    sessions.removeIf([&](const SessionInfo &info) { return info.agent != agent.handle || !info.project.isEmpty(); });
    return sessions;
}

QList<SessionInfo> SessionStore::list(const Project &project) const
{
    QList<SessionInfo> sessions = list();
    sessions.removeIf([&](const SessionInfo &info) { return info.project != project.handle; });
    return sessions;
}

QList<SessionInfo> SessionStore::list(const QDateTime &usedSince) const
{
    QList<File> files = filesIn(folder);
    files.removeIf([&](const File &file) { return file.stamp.modified / 1'000'000 < usedSince.toMSecsSinceEpoch(); });
    QList<SessionInfo> sessions = infos(folder, files);
    sessions.removeIf([&](const SessionInfo &info) { return info.updated < usedSince; });
    return latestFirst(sessions);
}

SessionStore::Page SessionStore::list(qint64 first, qint64 after) const
{
    QList<File> files = filesIn(folder);
    std::ranges::stable_sort(files, std::greater{}, [](const File &file) { return file.stamp.modified; });
    const QList<File> taken = files.mid(std::clamp<qint64>(after, 0, files.size()), std::max<qint64>(first, 0));
    return {.sessions = infos(folder, taken), .hasMore = std::max<qint64>(after, 0) + taken.size() < files.size()};
}

static Known knownOf(const SessionStore &store, const QString &id)
{
    const std::optional<Files::Stamp> stamp = SavedSession::isID(id) ? Files::stamp(store.file(id)) : std::nullopt;
    return stamp ? read(store.folder, {id + ".json", *stamp}) : Known();
}

std::optional<SessionInfo> SessionStore::info(const QString &id) const
{
    return knownOf(*this, id).info;
}

QList<ToolStep> SessionStore::steps(const QString &id) const
{
    QList<ToolStep> steps = knownOf(*this, id).steps;
    for (ToolStep &step : steps)
        step.session = id;
    return steps;
}

// The agent of a saved session; one that is gone keeps its name.
static Agent agentNamed(const QString &handle)
{
    if (handle.isEmpty())
        return Agent::plain();
    return Agents::named(handle, Agents::folder()).value_or(Agent{.handle = handle, .name = handle});
}

static std::optional<Project> projectNamed(const QString &handle)
{
    return handle.isEmpty() ? std::nullopt : Projects::named(handle, Projects::folder());
}

std::shared_ptr<Session> SessionStore::open(const QString &id, const std::function<QString(const Model &)> &apiKey,
    const ToolContext &context, const std::optional<QStringList> &chain) const
{
    const SavedSession saved = SavedSession::read(file(id));
    const QString reference = saved.info.providerName + '/' + saved.info.model;
    const std::optional<Model> model = Providers::model(reference);
    if (!model)
        throw Failure("This session is with " + reference + ", which the harness doesn't have.");
    return std::make_shared<Session>(Session::New{
        .agent = agentNamed(saved.info.agent),
        .model = *model,
        .apiKey = apiKey(*model),
        .folder = saved.info.folder,
        .context = context,
        .store = *this,
        .chain = chain,
        .project = projectNamed(saved.info.project),
        .saved = saved,
    });
}

static void tellHooks(const QString &path, ToolContext context)
{
    SavedSession saved;
    try {
        saved = SavedSession::read(path);
    } catch (const Failure &) {
        return; // it can be deleted all the same
    }
    const SessionInfo &info = saved.info;
    context.project = projectNamed(info.project);
    Hooks::fireOutsideSession(HookEvent::Kind::SessionDelete, Agents::named(info.agent, Agents::folder()).value_or(Agent::plain()),
        info.folder, {{"session", info.id}, {"title", info.title}, {"model", info.providerName + '/' + info.model}}, context);
}

void SessionStore::remove(const QString &id, const std::optional<ToolContext> &context) const
{
    const QString path = file(id);
    if (context)
        tellHooks(path, *context);
    const std::shared_ptr<SessionFile> shared = SessionFile::at(path);
    {
        const std::lock_guard lock(shared->writing);
        Discard::item(path, trashes);
        ++shared->removals;
    }
    try {
        Discard::item(FileVersions::folder(id, folder), trashes);
    } catch (const Failure &) {
        // Most sessions have kept no versions.
    }
    log().add("deleted", id);
}

void SessionStore::rename(const QString &id, const QString &title) const
{
    const QString path = file(id), wanted = title.trimmed();
    if (wanted.isEmpty())
        return;
    const std::shared_ptr<SessionFile> shared = SessionFile::at(path);
    const std::lock_guard lock(shared->writing);
    SavedSession saved = SavedSession::read(path);
    saved.info.title = wanted;
    save(saved);
}

void SessionStore::save(const SavedSession &saved) const
{
    const QString path = file(saved.info.id);
    const QByteArray data = saved.data();
    const std::shared_ptr<SessionFile> shared = SessionFile::at(path);
    const std::lock_guard lock(shared->writing);
    Files::makeFolder(folder);
    Files::write(path, data);
}
