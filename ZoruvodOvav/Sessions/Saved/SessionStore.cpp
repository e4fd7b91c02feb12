#include "Sessions/Saved/SessionStore.h"

#include "Formats/Discard.h"
#include "Formats/PathPattern.h"
#include "Platform/FileCache.h"
#include "Platform/FolderFiles.h"
#include "Platform/Trouble.h"
#include "Records/Agent.h"
#include "Records/Project.h"
#include "Records/Workspace.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionFile.h"
#include "Sessions/Saved/TurnJournal.h"
#include "Tools/FileVersions.h"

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
    QString path;
    Files::Stamp stamp;
};

// What lists show of a saved chat.
struct Listed {
    SessionInfo info;
    QList<ToolStep> steps;
};

}

// Nothing when it isn't a saved chat, or can't be read. Chats are long and lists are shown often, so none is read twice.
static std::optional<Listed> read(const QString &path, const std::optional<Files::Stamp> &stamp)
{
    static FileCache<std::optional<Listed>> known;
    try {
        return known.value(path, stamp, [&]() -> std::optional<Listed> {
            try {
                const SavedSession saved = SavedSession::read(path);
                return Listed{saved.info, saved.steps};
            } catch (const NotASavedSession &) {
                return {};
            }
        });
    } catch (const Failure &) {
        return {};
    }
}

static QList<File> filesIn(const QString &folder)
{
    QList<File> files;
    for (const Files::InFolder &file : Files::ending(".json", folder))
        files.append({folder + '/' + file.name, file.stamp});
    return files;
}

static QList<SessionInfo> infos(const QList<File> &files)
{
    QList<SessionInfo> infos;
    for (const File &file : files)
        if (const std::optional<Listed> chat = read(file.path, file.stamp))
            infos.append(chat->info);
    return infos;
}

static QList<SessionInfo> latestFirst(QList<SessionInfo> infos)
{
    std::ranges::stable_sort(infos, std::greater{}, &SessionInfo::updated);
    return infos;
}

QList<SessionInfo> SessionStore::list() const
{
    return latestFirst(infos(filesIn(folder)));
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
    QList<SessionInfo> sessions = infos(files);
    for (const SessionInfo &chat : TurnJournals::chatsInTurn(*this)) {
        sessions.removeIf([&](const SessionInfo &before) { return before.id == chat.id; });
        sessions.append(chat);
    }
    sessions.removeIf([&](const SessionInfo &info) { return info.updated < usedSince; });
    return latestFirst(sessions);
}

SessionStore::Page SessionStore::list(qint64 first, qint64 after) const
{
    QList<File> files = filesIn(folder);
    std::ranges::stable_sort(files, std::greater{}, [](const File &file) { return file.stamp.modified; });
    const QList<File> taken = files.mid(std::clamp<qint64>(after, 0, files.size()), std::max<qint64>(first, 0));
    Page page{.hasMore = std::max<qint64>(after, 0) + taken.size() < files.size()};
    for (const File &file : taken) {
        if (const std::optional<Listed> chat = read(file.path, file.stamp))
            page.sessions.append(chat->info);
        else
            page.problems.append("The chat in “" + file.path.section('/', -1) + "” can't be read. The file stays in " +
                PathPattern::abbreviated(folder) + '.');
    }
    return page;
}

static std::optional<Listed> listed(const SessionStore &store, const QString &id)
{
    if (!SavedSession::isID(id))
        return {};
    const QString path = store.file(id);
    return read(path, Files::stamp(path));
}

std::optional<SessionInfo> SessionStore::info(const QString &id) const
{
    const std::optional<Listed> chat = listed(*this, id);
    return chat ? std::optional(chat->info) : std::nullopt;
}

QList<ToolStep> SessionStore::steps(const QString &id) const
{
    const std::optional<Listed> chat = listed(*this, id);
    QList<ToolStep> steps = chat ? chat->steps : QList<ToolStep>();
    for (ToolStep &step : steps)
        step.session = id;
    return steps;
}

void SessionStore::remove(const QString &id) const
{
    const QString path = file(id);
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

static std::mutex projectsThatGo; // nobody takes back sessions from a folder that is about to go

static SessionStore threadsIn(const Project &project)
{
    return SessionStore(project.ownFolder() + "/threads");
}

static void move(const QString &from, const QString &to)
{
    if (QFile::exists(to) || !QDir().rename(from, to))
        throw Failure("“" + from.section('/', -1) + "” couldn't be moved to " + PathPattern::abbreviated(to.section('/', 0, -2)) + '.');
}

// With the versions that it keeps of files.
static void move(const QString &id, const SessionStore &from, const SessionStore &to)
{
    const QString path = from.file(id), versions = FileVersions::folder(id, from.folder), kept = FileVersions::folder(id, to.folder);
    const std::shared_ptr<SessionFile> shared = SessionFile::at(path);
    const std::lock_guard lock(shared->writing);
    Files::makeFolder(to.folder);
    move(path, to.file(id));
    ++shared->removals;
    if (!QFile::exists(versions))
        return;
    Files::makeFolder(kept.section('/', 0, -2));
    move(versions, kept);
}

QStringList SessionStore::removeWith(const Project &project, const std::function<void()> &remove) const
{
    const std::lock_guard lock(projectsThatGo);
    QStringList ids;
    for (const SessionInfo &session : list(project)) {
        move(session.id, *this, threadsIn(project));
        ids.append(session.id);
    }
    remove();
    return ids;
}

void SessionStore::takeBack(const Project &project) const
{
    const SessionStore away = threadsIn(project);
    if (!QFile::exists(away.folder))
        return;
    const std::lock_guard lock(projectsThatGo);
    for (const SessionInfo &session : away.list())
        troubleWith([&] { move(session.id, away, *this); });
    QDir().rmdir(away.folder + "/versions");
    QDir().rmdir(away.folder); // unless something is left there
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
