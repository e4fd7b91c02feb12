#include "Platform/Files.h"

#include "Platform/DataFolder.h"
#include "Platform/Descriptor.h"
#include "Platform/Failure.h"
#include "Platform/FileOrigin.h"
#include "Platform/FolderFiles.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QStandardPaths>
#include <QStringDecoder>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

[[noreturn]] static void failFor(const QString &path, const char *doing, int error)
{
    throw Failure(QString("“%1” couldn't be %2: %3.").arg(QFileInfo(path).fileName(), doing, QString::fromLocal8Bit(std::strerror(error))));
}

std::optional<QByteArray> Files::read(const QString &path, qint64 most)
{
    // Without O_NONBLOCK, opening a pipe waits for somebody to write into it.
    const Descriptor file(::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (file.number < 0) {
        if (errno == ENOENT || errno == ENOTDIR)
            return {};
        failFor(path, "read", errno);
    }
    struct stat facts;
    if (::fstat(file.number, &facts) < 0)
        failFor(path, "read", errno);
    if (S_ISDIR(facts.st_mode))
        failFor(path, "read", EISDIR);
    if (!S_ISREG(facts.st_mode))
        throw Failure(QString("“%1” couldn't be read: it isn't a regular file.").arg(QFileInfo(path).fileName()));
    if (facts.st_size > most)
        failFor(path, "read", EFBIG);
    QByteArray contents(facts.st_size + 1, Qt::Uninitialized); // with room to see that it ends there
    qsizetype filled = 0;
    while (true) {
        if (filled == contents.size())
            contents.resize(filled + std::max<qsizetype>(filled / 2, 4096)); // it may have grown, and /proc names no size
        const ssize_t count = ::read(file.number, contents.data() + filled, contents.size() - filled);
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0)
            failFor(path, "read", errno);
        if (count == 0)
            break;
        filled += count;
        if (filled > most)
            failFor(path, "read", EFBIG);
    }
    contents.resize(filled);
    return contents;
}

std::optional<QString> Files::readText(const QString &path, qint64 most)
{
    const std::optional<QByteArray> contents = read(path, most);
    if (!contents)
        return {};
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = decoder(*contents);
    if (decoder.hasError())
        throw Failure(QString("“%1” couldn't be read: it isn't UTF-8 text.").arg(QFileInfo(path).fileName()));
    return text;
}

QByteArray Files::existing(const QString &path)
{
    if (std::optional<QByteArray> contents = read(path))
        return *contents;
    failFor(path, "read", ENOENT);
}

QString Files::existingText(const QString &path)
{
    if (std::optional<QString> text = readText(path))
        return *text;
    failFor(path, "read", ENOENT);
}

std::optional<QString> Files::textIfReadable(const QString &path)
{
    try {
        return readText(path);
    } catch (const Failure &) {
        return {};
    }
}

// Of the file that is replaced. Otherwise the rest of a team could no longer write into what one of them has changed.
static bool takeGroup(int file, const QString &path)
{
    struct stat before;
    return ::stat(QFile::encodeName(path).constData(), &before) == 0 && ::fchown(file, -1, before.st_gid) == 0;
}

// What was noted with the file that is replaced: the user's tags, where it was downloaded.
static void takeNotes(int file, const QString &path)
{
    const QByteArray place = QFile::encodeName(path);
    char names[4096], value[4096];
    const ssize_t size = ::listxattr(place.constData(), names, sizeof names);
    for (const char *name = names; name < names + size; name += std::strlen(name) + 1)
        if (const ssize_t length = std::strncmp(name, "user.", 5) == 0 ? ::getxattr(place.constData(), name, value, sizeof value) : -1;
            length >= 0)
            ::fsetxattr(file, name, value, length, 0);
}

void Files::write(const QString &path, const QByteArray &contents, std::optional<QFileDevice::Permissions> mode)
{
    QSaveFile file(path);
    bool isGood = file.open(QIODevice::WriteOnly);
    if (isGood) {
        takeGroup(file.handle(), path);
        takeNotes(file.handle(), path);
    }
    // Committing doesn't notice when what it still has to write finds no room: an empty file would take the old one's place.
    isGood = isGood && (!mode || file.setPermissions(*mode)) && file.write(contents) == contents.size() && file.flush() && file.commit();
    if (!isGood && file.error() == QFileDevice::NoError) // which Qt calls it when only a part found room
        failFor(path, "written", ENOSPC);
    if (!isGood)
        throw Failure(QString("“%1” couldn't be written: %2.").arg(QFileInfo(path).fileName(), file.errorString()));
}

void Files::append(const QString &path, const QByteArray &line)
{
    const Descriptor file(::open(QFile::encodeName(path).constData(), O_RDWR | O_APPEND | O_CREAT | O_CLOEXEC, 0666));
    if (file.number < 0)
        failFor(path, "written", errno);
    const off_t end = ::lseek(file.number, 0, SEEK_END);
    char last = '\n';
    if (end > 0 && ::pread(file.number, &last, 1, end - 1) < 0)
        failFor(path, "written", errno);
    const QByteArray whole = (last == '\n' ? line : '\n' + line) + '\n';
    ssize_t written;
    while ((written = ::write(file.number, whole.constData(), whole.size())) < 0 && errno == EINTR) { }
    if (written < 0)
        failFor(path, "written", errno);
    if (written < whole.size())
        failFor(path, "written", ENOSPC);
}

// Whether it lies in the folder of a workspace that isn't there.
static bool isOfMissingWorkspace(const QString &path)
{
    const QString workspaces = Files::resolved(DataFolder::path() + "/workspaces") + '/', place = Files::resolved(path);
    return place.startsWith(workspaces) && !QFileInfo::exists(workspaces + place.mid(workspaces.size()).section('/', 0, 0));
}

void Files::makeFolder(const QString &path)
{
    if (QFileInfo(path).isDir())
        return;
    if (isOfMissingWorkspace(path))
        failFor(path, "made", ENOENT);
    if (!QDir().mkpath(path))
        failFor(path, "made", errno ? errno : EIO);
}

// The copy is the user's to change, also that of a disc.
static void copyItem(const std::filesystem::path &from, const std::filesystem::path &to, std::error_code &error)
{
    namespace fs = std::filesystem;
    const fs::file_type type = fs::symlink_status(from, error).type();
    if (error)
        return;
    const bool isFolder = type == fs::file_type::directory;
    if (isFolder)
        fs::create_directory(to, from, error);
    else
        fs::copy(from, to, fs::copy_options::copy_symlinks, error);
    std::error_code unknown;
    if (error == std::errc::io_error && fs::space(to.parent_path(), unknown).available < fs::file_size(from, unknown))
        error = std::make_error_code(std::errc::no_space_on_device); // which the library doesn't tell
    if (error || type == fs::file_type::symlink)
        return;
    std::error_code refused; // some disks have no rights
    fs::permissions(to, isFolder ? fs::perms::owner_all : fs::perms::owner_read | fs::perms::owner_write, fs::perm_options::add, refused);
    if (!isFolder)
        return FileOrigin::copy(QFile::decodeName(from.c_str()), QFile::decodeName(to.c_str()));
    for (fs::directory_iterator item(from, error), end; !error && item != end;) {
        copyItem(item->path(), to / item->path().filename(), error);
        if (!error)
            item.increment(error);
    }
}

void Files::copy(const QString &from, const QString &to)
{
    std::error_code error;
    copyItem(QFile::encodeName(from).toStdString(), QFile::encodeName(to).toStdString(), error);
    if (error)
        failFor(from, "copied", error.value());
}

void Files::trash(const QString &path)
{
    if (!QFileInfo::exists(path) && !QFileInfo(path).isSymLink())
        failFor(path, "moved to the Trash", ENOENT);
    // Where the user has no Trash and none can be made, Qt would move it into the folder that the program runs in.
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation), trash = data + "/Trash";
    makeFolder(data);
    if (::mkdir(QFile::encodeName(trash).constData(), 0700) < 0 && !QFileInfo(trash).isDir())
        failFor(path, "moved to the Trash", errno);
    if (!QFile::moveToTrash(path))
        throw Failure(QString("“%1” couldn't be moved to the Trash.").arg(QFileInfo(path).fileName()));
}

QByteArray Files::Stamp::text() const
{
    return QByteArray::number(inode) + ' ' + QByteArray::number(size) + ' ' + QByteArray::number(modified);
}

std::optional<Files::Stamp> Files::stamp(const QString &path)
{
    struct stat facts;
    if (::stat(QFile::encodeName(path).constData(), &facts) < 0)
        return {};
    return stampOf(facts);
}

QString Files::resolved(const QString &path)
{
    QString there = path, rest; // what exists, and what doesn't yet
    for (int detours = 0; detours < 40;) {
        const QFileInfo entry(there);
        if (const QString real = entry.canonicalFilePath(); !real.isEmpty()) {
            const QString whole = QDir::cleanPath(real + '/' + rest);
            if (!('/' + rest + '/').contains("/../"))
                return whole;
            there = whole; // out of a folder that isn't there, perhaps into one that is
            rest.clear();
            ++detours;
            continue;
        }
        const qsizetype slash = there.lastIndexOf('/');
        if (slash < 0 || there == "/")
            break;
        const QString folder = there.left(std::max<qsizetype>(slash, 1)), name = there.mid(slash + 1);
        if (entry.isSymLink()) { // to a place where nothing is yet; a file written there is made behind the link
            std::error_code error;
            const QString target = QString::fromStdString(std::filesystem::read_symlink(there.toStdString(), error).string());
            there = target.startsWith('/') ? target : folder + '/' + target;
            ++detours;
            continue;
        }
        rest = rest.isEmpty() ? name : name + '/' + rest;
        there = folder;
    }
    return QDir::cleanPath(path);
}

bool Files::isAtOrIn(const QString &path, const QString &folder)
{
    return path.startsWith(folder) && (path.size() == folder.size() || folder.endsWith('/') || path[folder.size()] == '/');
}

QString Files::freeName(const QString &folder, const QString &name)
{
    const qsizetype dot = name.lastIndexOf('.');
    const QString stem = dot > 0 ? name.left(dot) : name, ending = dot > 0 ? name.mid(dot) : QString();
    QString candidate = name;
    for (int number = 2; QFileInfo(folder + '/' + candidate).exists() || QFileInfo(folder + '/' + candidate).isSymLink(); ++number)
        candidate = QString("%1 %2%3").arg(stem).arg(number).arg(ending);
    return candidate;
}
