#include "Tools/CommandFiles.h"

#include "Platform/AgentWork.h"
#include "Platform/Files.h"
#include "Tools/FileVersions.h"

#include <QFileInfo>
#include <QSet>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>

namespace fs = std::filesystem;

// Folders that lie deeper are looked through last.
static constexpr size_t mostSeen = 20'000;

// As the disk counts it, which is a little behind.
qint64 CommandFiles::now()
{
    timespec time;
    ::clock_gettime(CLOCK_REALTIME_COARSE, &time);
    return qint64(time.tv_sec) * 1'000'000'000 + time.tv_nsec;
}

// When a file came to be, however old what it holds is; without an answer it counts as new.
static bool isNew(const std::string &path, qint64 begun)
{
    struct statx facts;
    return ::statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BTIME, &facts) < 0 || !(facts.stx_mask & STATX_BTIME) ||
        qint64(facts.stx_btime.tv_sec) * 1'000'000'000 + facts.stx_btime.tv_nsec >= begun;
}

static std::vector<fs::directory_entry> entriesOf(const std::string &folder)
{
    std::vector<fs::directory_entry> entries;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        entries.push_back(*entry);
    return entries;
}

static bool isFolder(const fs::directory_entry &entry)
{
    std::error_code error;
    return !entry.is_symlink(error) && entry.is_directory(error);
}

static bool isFile(const fs::directory_entry &entry)
{
    std::error_code error;
    return !entry.is_symlink(error) && entry.is_regular_file(error);
}

static std::optional<quint64> inodeOf(const QString &path)
{
    const std::optional<Files::Stamp> stamp = Files::stamp(path);
    return stamp ? std::optional(stamp->inode) : std::nullopt;
}

CommandFiles CommandFiles::named(const QStringList &places)
{
    CommandFiles files;
    for (const QString &place : QSet<QString>(places.begin(), places.end())) // most are named several times
        if (!QFileInfo::exists(place))
            files.missing_.append(place);
        else if (AgentWork::isSigned(place))
            files.own_.append({place, {}});
    return files;
}

CommandFiles CommandFiles::in(const QStringList &folders)
{
    CommandFiles files;
    for (const QString &folder : folders)
        files.folders_.push_back(folder.toStdString());
    size_t seen = 0;
    while (seen < files.folders_.size() && files.there_.size() < mostSeen)
        files.look(std::string(files.folders_[seen++]));
    files.folders_.resize(seen);
    return files;
}

void CommandFiles::look(const std::string &folder)
{
    for (const fs::directory_entry &entry : entriesOf(folder)) {
        const std::string &path = entry.path().native();
        there_.insert(path);
        if (isFolder(entry) && entry.path().filename() != ".git")
            folders_.push_back(path);
        else if (const QString name = QString::fromStdString(path); isFile(entry) && AgentWork::isSigned(name))
            own_.append({name, inodeOf(name)});
    }
}

// A new file, or all those in a new folder.
static void signNew(const fs::directory_entry &entry, qint64 begun)
{
    if (isFile(entry) && isNew(entry.path().native(), begun))
        AgentWork::sign(QString::fromStdString(entry.path().native()));
    else if (isFolder(entry))
        for (const fs::directory_entry &below : entriesOf(entry.path().native()))
            signNew(below, begun);
}

void CommandFiles::sign() const
{
    const auto sign = [](const QString &path) {
        if (const QFileInfo file(path); file.isFile() && !file.isSymLink() && !AgentWork::isSigned(path))
            AgentWork::sign(path);
    };
    for (const QString &path : missing_)
        sign(path);
    // Programs write over a document. Where another one has taken its place, that was most likely the user's editor.
    for (const auto &[path, inode] : own_)
        if (!inode || !FileVersions::keeps(path) || inodeOf(path) == inode)
            sign(path);
    for (const std::string &folder : folders_)
        for (const fs::directory_entry &entry : entriesOf(folder))
            if (!there_.contains(entry.path().native()))
                signNew(entry, begun_);
}
