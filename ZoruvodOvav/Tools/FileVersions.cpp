#include "Tools/FileVersions.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Tools/FileMakers.h"
#include "Tools/KeptCopy.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/ToolOutput.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QSaveFile>
#include <QSet>
#include <QUrl>

static constexpr qint64 largestKept = 250'000'000;

static const QSet<QString> mediaEndings{// pictures
    "png", "apng", "jpg", "jpeg", "jpe", "jfif", "gif", "bmp", "dib", "tif", "tiff", "webp", "avif", "heic", "heif", "jp2", "jxl", "ico",
    "icns", "svg", "svgz", "psd", "tga", "exr", "hdr", "dng", "cr2", "cr3", "nef", "arw", "orf", "raf", "rw2",
    // sound
    "mp3", "m4a", "m4b", "aac", "wav", "wave", "aif", "aiff", "aifc", "caf", "flac", "ogg", "oga", "opus", "wma", "amr", "au", "mid",
    "midi", "mka",
    // films
    "mp4", "m4v", "mov", "qt", "avi", "mkv", "webm", "ogv", "mpg", "mpeg", "mts", "m2ts", "wmv", "flv", "3gp", "3g2"};

static const QString markBegin = " [kept:";

QString KeptVersion::marked(const QString &summary, const QList<KeptVersion> &versions)
{
    // What others wrote may stand there, such as a server's error. It mustn't name files.
    const QString words = QString(summary).replace(markBegin, " [kept :");
    if (versions.isEmpty())
        return words;
    const auto encoded = [](const QString &path) { return QString::fromLatin1(QUrl::toPercentEncoding(path, "/!$&'()*+,=:@")); };
    QStringList entries;
    for (const KeptVersion &version : versions)
        entries += encoded(version.file) + '>' + encoded(version.copy);
    return words + markBegin + entries.join('|') + ']';
}

std::pair<QString, QList<KeptVersion>> KeptVersion::parse(const QString &summary)
{
    const qsizetype mark = summary.lastIndexOf(markBegin);
    if (mark < 0 || !summary.endsWith(']'))
        return {summary, {}};
    QList<KeptVersion> versions;
    for (const QString &entry : summary.mid(mark + markBegin.size()).chopped(1).split('|', Qt::SkipEmptyParts)) {
        const QStringList paths = entry.split('>', Qt::SkipEmptyParts);
        if (paths.size() == 2)
            versions.append({QUrl::fromPercentEncoding(paths[0].toUtf8()), QUrl::fromPercentEncoding(paths[1].toUtf8())});
    }
    return {versions.isEmpty() ? summary : summary.left(mark), versions};
}

bool FileVersions::keeps(const QString &path)
{
    return FileMakers::isDocument(path) || mediaEndings.contains(QFileInfo(path).suffix().toLower());
}

std::optional<KeptVersion> FileVersions::found(const QString &label, const QString &input, const QString &folder)
{
    const QString named = FileMakers::makesMedia(label) ? input.section(" · ", 0, 0) : FileMakers::writes(label) ? input : "";
    const QString file = FileTool::place(named.trimmed(), folder);
    if (!keeps(file))
        return {};
    return gate_.run([&] {
        const Last before = (files_ ? *files_ : readIndex()).value(file);
        // Before media are replaced of which there is no copy, the user is asked. This one is made unasked, and doesn't count there.
        const FileVersions place(folder_ + "/found");
        const std::optional<Last> now = place.look(file, before);
        return now && now->copy != before.copy ? std::optional(KeptVersion{file, place.folder_ + '/' + now->copy}) : std::nullopt;
    });
}

// The file as it is now, copied if it has changed. Nothing when there is none that could be.
std::optional<FileVersions::Last> FileVersions::look(const QString &path, const Last &before) const
{
    const QFileInfo info(path);
    const std::optional<Files::Stamp> stamp = Files::stamp(path);
    if (!stamp || !info.isFile() || info.isSymLink() || stamp->size > largestKept)
        return {};
    const Last now{.copy = before.copy, .modified = stamp->modified / 1e9, .size = stamp->size};
    if (now == before)
        return now;
    const std::optional<QString> copy = copied(path);
    return copy ? std::optional(Last{*copy, now.modified, now.size}) : std::nullopt;
}

QList<KeptVersion> FileVersions::kept(const QString &label, const QString &input, const ToolOutput &output, const QString &folder)
{
    QString target;
    if (output.succeeded && FileMakers::makesMedia(label))
        target = output.summary.section(" · ", 0, 0).trimmed();
    else if (output.succeeded && FileMakers::writes(label))
        target = input.trimmed();
    if (!target.isEmpty())
        target = FileTool::place(target, folder);
    return gate_.run([&] { return passed(keeps(target) ? target : ""); });
}

QList<KeptVersion> FileVersions::passed(const QString &target)
{
    if (!files_)
        files_ = readIndex();
    const Index before = *files_;
    QStringList paths = before.keys();
    if (!target.isEmpty()) {
        paths.removeOne(target);
        paths.prepend(target);
    }

    QList<KeptVersion> versions;
    for (const QString &path : paths) {
        const std::optional<Last> now = look(path, before.value(path));
        if (!now)
            continue;
        files_->insert(path, *now);
        if (path == target || now->copy != before.value(path).copy)
            versions.append({path, folder_ + '/' + now->copy});
    }
    if (*files_ != before)
        writeIndex();
    return versions;
}

// Reads a file to its end, in pieces.
static std::optional<QByteArray> digestOf(const QString &path, QIODevice *copy = nullptr)
{
    QFile file(path);
    QCryptographicHash digest(QCryptographicHash::Sha256);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    while (!file.atEnd()) {
        const QByteArray piece = file.read(1 << 20);
        if (piece.isEmpty() || (copy && copy->write(piece) != piece.size()))
            return {};
        digest.addData(piece);
    }
    return digest.result().left(8).toHex();
}

// A copy is named by its content.
static QString copyOf(const QString &path, const QByteArray &digest)
{
    const QString ending = QFileInfo(path).suffix().toLower();
    return QString::fromLatin1(digest) + (ending.isEmpty() ? "" : '.' + ending);
}

bool hasKeptCopy(const QString &path, const FileVersions &versions)
{
    const std::optional<QByteArray> digest = digestOf(path);
    return digest && QFileInfo::exists(versions.folder() + '/' + copyOf(path, *digest));
}

// It gets its name when it is whole.
std::optional<QString> FileVersions::copied(const QString &path) const
{
    const std::optional<QByteArray> digest = digestOf(path);
    if (!digest)
        return {};
    const QString name = copyOf(path, *digest);
    if (QFileInfo::exists(folder_ + '/' + name))
        return name;
    try {
        Files::makeFolder(folder_);
    } catch (const Failure &) {
        return {};
    }
    QSaveFile copy(folder_ + '/' + name);
    // The file may have been written to in between.
    if (!copy.open(QIODevice::WriteOnly) || digestOf(path, &copy) != digest || !copy.flush() || !copy.commit())
        return {};
    return name;
}

FileVersions::Index FileVersions::readIndex() const
{
    const std::optional<QString> text = Files::textIfReadable(folder_ + "/index.json");
    const std::optional<Json> object = text ? JsonText::read(text->toUtf8()) : std::nullopt;
    if (!object || !object->is_object())
        return {};
    Index index;
    for (const auto &[path, entry] : object->items()) {
        const auto copy = JsonObject::text(entry, "copy");
        const auto modified = JsonObject::number(entry, "modified");
        const auto size = JsonObject::integer(entry, "size");
        if (!copy || !modified || !size)
            return {};
        index.insert(QString::fromStdString(path), {*copy, *modified, *size});
    }
    return index;
}

void FileVersions::writeIndex() const
{
    Json object = Json::object();
    for (auto entry = files_->cbegin(); entry != files_->cend(); ++entry)
        object[entry.key().toStdString()] = {{"copy", entry->copy}, {"modified", entry->modified}, {"size", entry->size}};
    try {
        Files::makeFolder(folder_);
        Files::write(folder_ + "/index.json", JsonText::pretty(object));
    } catch (const Failure &) {
        // Whoever reads the old one only looks at these files anew.
    }
}
