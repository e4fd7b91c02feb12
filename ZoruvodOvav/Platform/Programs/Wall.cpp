#include "Platform/Programs/Wall.h"

#include "Platform/Descriptor.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Task.h"

#include <QFile>
#include <QSet>
#include <cerrno>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <linux/landlock.h>
#include <memory>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>

namespace {

using Access = Wall::Access;
using Places = QMap<QByteArray, Access>; // names of files needn't be texts

// All that the kernel tells apart since it lets files be moved between folders behind a wall.
constexpr int wantedVersion = 2;
// Emptying a file without opening it, which only later kernels hold.
constexpr quint64 truncating = LANDLOCK_ACCESS_FS_REFER << 1;
constexpr int truncatingVersion = 3;

int kernelVersion()
{
    static const int version = int(::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION));
    return version;
}

quint64 everything()
{
    return (truncating - 1) | (kernelVersion() >= truncatingVersion ? truncating : 0);
}

constexpr quint64 reading = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
constexpr quint64 onFiles = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_WRITE_FILE | truncating;

bool isIn(const QByteArray &path, const QByteArray &folder)
{
    return folder == "/" || (path.startsWith(folder) && (path.size() == folder.size() || path[folder.size()] == '/'));
}

QByteArray joined(const QByteArray &folder, const QByteArray &rest)
{
    return rest.isEmpty() || rest == "/" ? folder : (folder == "/" ? "" : folder) + (rest.startsWith('/') ? "" : "/") + rest;
}

// A part of a disk that is mounted somewhere.
struct Mount {
    QByteArray disk, part, place;
};

QList<Mount> mounts()
{
    const auto path = [](QByteArray written) { // blanks are written as numbers
        for (const auto &[number, sign] : {std::pair{"\\040", " "}, {"\\011", "\t"}, {"\\012", "\n"}, {"\\134", "\\"}})
            written.replace(number, sign);
        return written;
    };
    QList<Mount> mounts;
    QFile list("/proc/thread-self/mountinfo");
    if (list.open(QFile::ReadOnly))
        for (const QByteArray &line : list.readAll().split('\n'))
            if (const QByteArrayList words = line.split(' '); words.size() > 4)
                mounts.append({words[2], path(words[3]), path(words[4])});
    return mounts;
}

// Where else the same files are: a part of a disk may be mounted in more than one place. With `isPoint` it is the folder that another mount
// hides.
QByteArrayList elsewhere(const QByteArray &path, bool isPoint, const QList<Mount> &mounts)
{
    const Mount *own = nullptr;
    for (const Mount &mount : mounts)
        if (isIn(path, mount.place) && !(isPoint && path == mount.place) && (!own || mount.place.size() >= own->place.size()))
            own = &mount;
    if (!own)
        return {};
    const auto below = [](const QByteArray &path, const QByteArray &folder) { return path.mid(folder == "/" ? 0 : folder.size()); };
    const QByteArray onDisk = joined(own->part, below(path, own->place));
    QByteArrayList found;
    for (const Mount &mount : mounts)
        if (mount.disk == own->disk && isIn(onDisk, mount.part))
            found.append(joined(mount.place, below(onDisk, mount.part)));
        else if (mount.disk == own->disk && isIn(mount.part, onDisk))
            found.append(mount.place);
    return found;
}

Places everywhere(const QMap<QString, Access> &named)
{
    const QList<Mount> mounts = ::mounts();
    Places places;
    for (const auto &[path, access] : named.asKeyValueRange())
        for (const QByteArray &place : elsewhere(QFile::encodeName(path), false, mounts) + QByteArrayList{QFile::encodeName(path)})
            places[place] = std::min(access, places.value(place, access));
    // What is allowed in one of its places is allowed in all, so the way to a mount that has such a place counts in the others, too.
    for (const Mount &mount : mounts)
        if (const auto next = places.lowerBound(mount.place + '/');
            mount.place != "/" && (places.contains(mount.place) || (next != places.cend() && isIn(next.key(), mount.place))))
            for (const QByteArray &point : elsewhere(mount.place, true, mounts))
                places.insert(point + "/*", Access::Reading);
    return places;
}

// What the kernel will hold a program to. It only knows what is allowed, with all below it: so what lies around a named place is allowed
// piece by piece.
class Rules {
public:
    explicit Rules(const Places &places) : places_(places)
    {
        const landlock_ruleset_attr handled{.handled_access_fs = everything()};
        rules_ = Descriptor(int(::syscall(SYS_landlock_create_ruleset, &handled, sizeof handled, 0)));
        if (!rules_.isOpen())
            fail();
        open(AT_FDCWD, "/", "/", Access::Writing);
    }

    void hold() const
    {
        if (::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) < 0 || ::syscall(SYS_landlock_restrict_self, rules_.number, 0) < 0)
            fail();
    }

private:
    [[noreturn]] static void fail()
    {
        throw Failure(QString("Your keys couldn't be kept from a command: %1.").arg(QString::fromLocal8Bit(std::strerror(errno))));
    }

    // `name` lies in the open folder. Most are files, which are allowed at the first try when that is known.
    void open(int folder, const char *name, const QByteArray &path, Access access, bool isFile = false) const
    {
        const QByteArray below = path == "/" ? path : path + '/';
        const auto next = places_.lowerBound(below);
        const bool isAround = next != places_.cend() && next.key().startsWith(below);
        const quint64 wanted = (access == Access::Writing          ? everything()
                                       : access == Access::Reading ? reading
                                                                   : 0) &
            (isFile ? onFiles : everything());
        if (!wanted && !isAround)
            return;
        const Descriptor there(::openat(folder, name, O_PATH | O_CLOEXEC | O_NOFOLLOW));
        const auto allow = [&](quint64 access) {
            const landlock_path_beneath_attr rule{.allowed_access = access, .parent_fd = there.number};
            return ::syscall(SYS_landlock_add_rule, rules_.number, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
        };
        struct stat facts;
        if (!isAround || (::fstat(there.number, &facts) == 0 && !S_ISDIR(facts.st_mode))) { // a pattern may name what would be in a file
            if (!allow(wanted))
                allow(wanted & onFiles); // it is no folder
            return;
        }
        allow(wanted & LANDLOCK_ACCESS_FS_READ_DIR);
        const std::unique_ptr<DIR, decltype([](DIR *folder) { ::closedir(folder); })> entries(::opendir(path.constData()));
        while (const dirent *entry = entries ? ::readdir(entries.get()) : nullptr) {
            const QByteArray inside(entry->d_name);
            if (inside != "." && inside != ".." && entry->d_type != DT_LNK) // what a link leads to has its own place
                open(::dirfd(entries.get()), entry->d_name, below + inside, places_.value(below + inside, access), entry->d_type == DT_REG);
        }
        // One that can only be passed through, as /home may be.
        QSet<QByteArray> known;
        for (auto place = next; !entries && place != places_.cend() && place.key().startsWith(below); ++place)
            known.insert(below + place.key().mid(below.size()).split('/').first());
        for (const QByteArray &inside : std::as_const(known))
            open(AT_FDCWD, inside.constData(), inside, places_.value(inside, access));
    }

    const Places places_;
    Descriptor rules_;
};

}

const Bound<Wall> Wall::around;

bool Wall::canStand()
{
    return kernelVersion() >= wantedVersion;
}

void Wall::behind(const std::function<void()> &work) const
{
    if (places.isEmpty() || !canStand())
        return work();
    const Rules rules(everywhere(places));
    Task([&] {
        rules.hold();
        work();
    }).get();
}

Wall::Access Wall::accessTo(const QString &path) const
{
    Access access = Access::Writing;
    for (const auto &[place, own] : places.asKeyValueRange()) // a folder comes before what it holds
        if (Files::isAtOrIn(path, place))
            access = own;
    return access;
}

bool Wall::isAround(const QString &folder) const
{
    return std::ranges::any_of(places.keys(), [&](const QString &place) { return place != folder && Files::isAtOrIn(place, folder); });
}

static bool may(const QString &path, int what)
{
    return ::access(QFile::encodeName(path).constData(), what) == 0;
}

bool Wall::keeps(const QString &path) const
{
    const Access access = accessTo(path);
    return access != Access::Writing && may(path, access == Access::None ? R_OK : W_OK);
}

bool Wall::fixes(const QString &folder) const
{
    return (accessTo(folder) != Access::Writing || isAround(folder)) && may(folder, W_OK);
}
