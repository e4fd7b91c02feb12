#include "Formats/Archive.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Wait.h"
#include "Platform/WholeWrite.h"

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QSaveFile>
#include <archive.h>
#include <archive_entry.h>
#include <filesystem>
#include <limits>
#include <locale.h>
#include <sys/stat.h>
#include <unicode/unistr.h>

using namespace std::chrono_literals;

namespace {

using Reader = std::unique_ptr<archive, decltype([](archive *reader) { archive_read_free(reader); })>;
using Writer = std::unique_ptr<archive, decltype([](archive *writer) { archive_write_free(writer); })>;
using Entry = std::unique_ptr<archive_entry, decltype([](archive_entry *entry) { archive_entry_free(entry); })>;

// The library reads and writes names in the letters of the thread's language, and in "C" has none beyond ASCII.
class AllLetters {
public:
    AllLetters() : letters_(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), before_(letters_ ? uselocale(letters_) : nullptr) { }
    AllLetters(const AllLetters &) = delete;
    ~AllLetters()
    {
        if (!letters_)
            return;
        uselocale(before_);
        freelocale(letters_);
    }

private:
    const locale_t letters_, before_;
};

class Limit {
public:
    explicit Limit(qint64 most = std::numeric_limits<qint64>::max()) : most_(most) { }

    void check(qint64 more = 0)
    {
        written_ += more;
        if (written_ > most_)
            throw Failure("It holds more than " + QString::number(most_ / 1'000'000) + " MB.");
        throwIfCancelled();
        if (BootClock::now() > end_)
            throw Failure("It took longer than 5 minutes.");
    }

private:
    const BootClock::time_point end_ = BootClock::now() + 300s;
    const qint64 most_;
    qint64 written_ = 0;
};

}

[[noreturn]] static void failFor(archive *archive)
{
    throw Failure(QString::fromUtf8(archive_error_string(archive)));
}

// Puts what was being done in front of a failure's reason.
template <class Work>
static void describe(const QString &doing, Work work)
{
    try {
        work();
    } catch (const Failure &failure) {
        throw Failure(doing + " failed: " + failure.message());
    }
}

namespace {

// What is to be packed, by its path inside the folder, each folder before what it holds. A link counts as what it leads to.
struct Contents {
    QStringList leavingOut;
    QString destination;
    QStringList names{};
    QStringList around{}; // the real paths of the folders that are being looked through

    void gather(const QString &path, const QString &prefix = {})
    {
        const QFileInfo folder(path);
        if (!folder.isReadable())
            throw Failure(QString("“%1” couldn't be read.").arg(folder.fileName()));
        around.append(folder.canonicalFilePath());
        std::error_code error;
        for (std::filesystem::directory_iterator item(QFile::encodeName(path).constData(), error), end; item != end;
             item.increment(error)) {
            const QByteArray name = QByteArray::fromStdString(item->path().filename().string());
            if (QString::fromUtf8(name).toUtf8() != name) // Qt passes over it
                throw Failure(QString("“%1” has a name that isn't UTF-8. Rename it first.").arg(QString::fromLatin1(name)));
        }
        for (const QFileInfo &item : QDir(path).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name)) {
            const QString name = prefix + item.fileName();
            const bool leadsBack = item.isSymLink() && around.contains(item.canonicalFilePath());
            if (leavingOut.contains(name))
                continue;
            if (item.isDir() && !leadsBack) {
                names.append(name);
                gather(item.filePath(), name + '/');
            } else if (item.isFile() && !name.endsWith(".DS_Store") && item.canonicalFilePath() != destination) {
                names.append(name);
            }
        }
        around.removeLast();
    }
};

}

static void pack(archive *writer, const QString &path, const QString &name, Limit &limit)
{
    QFile file(path);
    struct stat facts;
    const bool isFolder = QFileInfo(path).isDir();
    if ((!isFolder && !file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) || ::stat(QFile::encodeName(path).constData(), &facts) < 0)
        throw Failure(QString("“%1” couldn't be read.").arg(name));
    const Entry entry(archive_entry_new());
    archive_entry_set_pathname(entry.get(), QFile::encodeName(name).constData());
    archive_entry_set_mode(entry.get(), facts.st_mode);
    archive_entry_set_mtime(entry.get(), facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec);
    archive_entry_set_size(entry.get(), isFolder ? 0 : facts.st_size);
    if (archive_write_header(writer, entry.get()) < ARCHIVE_WARN)
        failFor(writer);
    if (isFolder)
        return;
    QByteArray block(1 << 16, Qt::Uninitialized);
    qint64 count;
    while ((count = file.read(block.data(), block.size())) > 0) {
        limit.check();
        if (archive_write_data(writer, block.constData(), count) < 0)
            failFor(writer);
    }
    if (count < 0)
        throw Failure(QString("“%1” couldn't be read: %2.").arg(name, file.errorString()));
}

void Archive::zip(const QString &folder, const QString &destination, const QStringList &leavingOut)
{
    const AllLetters letters;
    Files::makeFolder(QFileInfo(destination).path());
    describe("Packing the zip file", [&] {
        Contents contents{.leavingOut = leavingOut, .destination = Files::resolved(destination)};
        contents.gather(folder);
        QSaveFile file(destination);
        if (!file.open(QIODevice::WriteOnly))
            throw Failure(file.errorString());
        const Writer writer(archive_write_new());
        archive_write_set_format_zip(writer.get());
        archive_write_set_options(writer.get(), "hdrcharset=UTF-8");
        if (archive_write_open_fd(writer.get(), file.handle()) != ARCHIVE_OK)
            failFor(writer.get());
        Limit limit;
        for (const QString &name : contents.names)
            pack(writer.get(), folder + '/' + name, name, limit);
        if (archive_write_close(writer.get()) != ARCHIVE_OK)
            failFor(writer.get());
        if (!file.commit())
            throw Failure(file.errorString());
    });
}

// An entry's path inside the folder: without a "/" in front and without steps upwards, whatever the archive says.
static QString safeName(const char *name)
{
    const QByteArray bytes(name);
    QString text = QString::fromUtf8(bytes);
    if (!bytes.isValidUtf8()) { // as old Windows programs write them
        const icu::UnicodeString old(bytes.constData(), int32_t(bytes.size()), "ibm-850");
        text = QString(reinterpret_cast<const QChar *>(old.getBuffer()), old.length());
    }
    QStringList parts = text.split('/', Qt::SkipEmptyParts);
    parts.removeAll(".");
    parts.removeAll("..");
    return parts.join('/');
}

static void unpackFile(archive *reader, archive_entry *entry, const QString &path, Limit &limit)
{
    const auto failForFile = [&path](const QFile &file) {
        throw Failure(QString("“%1” couldn't be written: %2.").arg(QFileInfo(path).fileName(), file.errorString()));
    };
    const int mode = archive_entry_perm(entry) | 0600;
    QFile::remove(path);
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered,
            QFile::Permissions((mode & 0700) << 6 | (mode & 0070) << 1 | (mode & 0007)))) // Qt leaves gaps between the groups
        failForFile(file);
    const void *block;
    size_t size;
    la_int64_t place;
    int result;
    while ((result = archive_read_data_block(reader, &block, &size, &place)) == ARCHIVE_OK) {
        limit.check(size);
        if (!file.seek(place) || !writeWhole(file, static_cast<const char *>(block), size))
            failForFile(file);
    }
    if (result != ARCHIVE_EOF)
        failFor(reader);
    limit.check(std::max<qint64>(archive_entry_size(entry) - file.size(), 0));
    if (file.size() < archive_entry_size(entry) && !file.resize(archive_entry_size(entry))) // it ends with a hole
        failForFile(file);
    if (archive_entry_mtime_is_set(entry))
        file.setFileTime(QDateTime::fromSecsSinceEpoch(archive_entry_mtime(entry)), QFile::FileModificationTime);
}

static void unpackEntry(archive *reader, archive_entry *entry, const QString &folder, Limit &limit)
{
    if (!archive_entry_pathname(entry))
        failFor(reader);
    const QString name = safeName(archive_entry_pathname(entry)), path = folder + '/' + name;
    if (name.isEmpty())
        return;
    if (archive_entry_filetype(entry) == AE_IFDIR)
        return Files::makeFolder(path);
    // A second name of a file that came before becomes a file of its own.
    const char *twin = archive_entry_hardlink(entry);
    const QString original = twin ? folder + '/' + safeName(twin) : QString();
    if (twin ? original == path || !QFileInfo(original).isFile() : archive_entry_filetype(entry) != AE_IFREG)
        return;
    Files::makeFolder(QFileInfo(path).path());
    if (!twin)
        return unpackFile(reader, entry, path, limit);
    limit.check(QFileInfo(original).size());
    QFile::remove(path);
    if (!QFile::copy(original, path))
        throw Failure(QString("“%1” couldn't be written.").arg(name));
}

// Before anything is unpacked: through a link it would land elsewhere.
static void removeLinks(const QString &folder)
{
    QDirIterator items(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (items.hasNext()) {
        items.next();
        if (items.fileInfo().isSymLink() && !QFile::remove(items.filePath()))
            throw Failure(QString("The link “%1” couldn't be removed.").arg(items.fileName()));
    }
}

// For the kind of archive that its name tells.
static Reader readerFor(const QString &name)
{
    const auto isNamed = [&name](const char *ending) { return name.endsWith(QLatin1StringView(ending), Qt::CaseInsensitive); };
    Reader reader(archive_read_new());
    if (isNamed(".zip")) {
        archive_read_support_format_zip_seekable(reader.get());
    } else if (isNamed(".tar") || isNamed(".tar.gz") || isNamed(".tgz")) {
        archive_read_support_format_tar(reader.get());
        // Only those that need no other program.
        for (const auto support : {archive_read_support_filter_gzip, archive_read_support_filter_bzip2, archive_read_support_filter_xz,
                 archive_read_support_filter_zstd, archive_read_support_filter_compress})
            support(reader.get());
    } else {
        throw Failure(name + " isn't a zip or tar file.");
    }
    return reader;
}

template <class Take>
static void readEntries(archive *reader, const QString &path, Take take, qint64 most = std::numeric_limits<qint64>::max())
{
    if (archive_read_open_filename(reader, QFile::encodeName(path).constData(), 1 << 16) != ARCHIVE_OK)
        failFor(reader);
    Limit limit(most);
    archive_entry *entry;
    int result;
    while ((result = archive_read_next_header(reader, &entry)) >= ARCHIVE_WARN && result != ARCHIVE_EOF) {
        limit.check();
        take(entry, limit);
    }
    if (result != ARCHIVE_EOF)
        failFor(reader);
}

void Archive::unpack(const QString &archive, const QString &folder, qint64 most)
{
    const AllLetters letters;
    Files::makeFolder(folder);
    const QString name = QFileInfo(archive).fileName();
    const Reader reader = readerFor(name);
    describe("Unpacking " + name, [&] {
        removeLinks(folder);
        readEntries(
            reader.get(), archive, [&](archive_entry *entry, Limit &limit) { unpackEntry(reader.get(), entry, folder, limit); }, most);
    });
}

QMap<QString, QByteArray> Archive::files(const QString &archive, const std::function<bool(const QString &)> &wants, qint64 most)
{
    const AllLetters letters;
    const Reader reader(archive_read_new());
    archive_read_support_format_zip_seekable(reader.get());
    QMap<QString, QByteArray> files;
    readEntries(reader.get(), archive, [&](archive_entry *entry, Limit &limit) {
        const QString name = archive_entry_pathname(entry) ? safeName(archive_entry_pathname(entry)) : QString();
        if (archive_entry_filetype(entry) != AE_IFREG || !wants(name))
            return;
        QByteArray &data = files[name];
        QByteArray block(1 << 16, Qt::Uninitialized);
        la_ssize_t count;
        while ((count = archive_read_data(reader.get(), block.data(), block.size())) > 0) {
            limit.check();
            if ((most -= count) < 0)
                throw TooLarge(QString("“%1” holds more than can be read.").arg(QFileInfo(archive).fileName()));
            data.append(block.constData(), count);
        }
        if (count < 0)
            failFor(reader.get());
    });
    return files;
}

QList<Archive::Entry> Archive::entries(const QString &archive)
{
    const AllLetters letters;
    const QString name = QFileInfo(archive).fileName();
    const Reader reader = readerFor(name);
    QList<Entry> entries;
    describe("Reading " + name, [&] {
        readEntries(reader.get(), archive, [&](archive_entry *entry, Limit &) {
            if (!archive_entry_pathname(entry))
                failFor(reader.get());
            entries.append({archive_entry_pathname(entry), archive_entry_filetype(entry) == AE_IFLNK || archive_entry_hardlink(entry)});
        });
    });
    return entries;
}
