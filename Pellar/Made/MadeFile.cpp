#include "Made/MadeFile.h"

#include "Formats/PathPattern.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/Wait.h"
#include "Records/Memory.h"
#include "Tools/FileMakers.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QSaveFile>

MadeFileKind::Value MadeFileKind::of(const QString &path)
{
    static const std::pair<Value, QStringList> kinds[]{
        {Picture, {"png", "jpg", "jpeg", "gif", "webp", "heic", "tiff", "bmp", "svg"}},
        {Video, {"mp4", "mov", "m4v"}},
        {Sound, {"mp3", "wav", "m4a", "aac", "aiff", "flac"}},
    };
    for (const auto &[kind, endings] : kinds)
        if (endings.contains(QFileInfo(path).suffix().toLower()))
            return kind;
    return Document;
}

QString MadeFile::versionWords() const
{
    return version ? QString("Version %1 of %2").arg(version).arg(versions) : QString();
}

namespace {

// Where the files lie that many steps name, with every link followed. Links in folders are followed once.
class Places {
public:
    // Empty when it can't be told. `folder` is where a path begins that isn't whole.
    QString of(const QString &path, const QString &folder)
    {
        const QString trimmed = path.trimmed();
        const bool isWhole = trimmed.startsWith('/') || trimmed.startsWith('~');
        if (trimmed.isEmpty() || (!isWhole && folder.isEmpty()))
            return {};
        const QString above = trimmed.section('/', 0, -2), name = trimmed.section('/', -1);
        if (above.isEmpty() || name.isEmpty() || name == "." || name == "..")
            return PathPattern::resolved(trimmed, folder);
        QString &real = folders_[above];
        if (real.isEmpty())
            real = PathPattern::resolved(above, folder);
        const QString place = real + '/' + name;
        return QFileInfo(place).isSymLink() ? PathPattern::resolved(place, {}) : place;
    }

private:
    QHash<QString, QString> folders_;
};

}

static MadeFile fileAt(const QString &place)
{
    return {.path = place, .kind = MadeFileKind::of(place)};
}

std::optional<MadeFile> MadeFiles::at(const QString &path, const QString &folder)
{
    const QString place = Places().of(path, folder);
    return QFileInfo::exists(place) ? std::optional(fileAt(place)) : std::nullopt;
}

// What stands before the details. A file's own name may hold their mark.
static QString pathIn(const QString &summary)
{
    const QStringList parts = summary.split(" · ");
    for (qsizetype count = 1; count <= parts.size(); ++count)
        if (const QString path = parts.mid(0, count).join(" · "); MadeFileKind::of(path) != MadeFileKind::Document)
            return path;
    return parts.first();
}

std::optional<MadeFile> MadeFiles::named(const QString &summary)
{
    const std::optional<MadeFile> file = at(pathIn(summary));
    return file && file->kind != MadeFileKind::Document ? file : std::nullopt;
}

bool MadeFiles::isWorkingNote(const QString &path)
{
    return QStringList{"DIRECTION.md", "NOTES.md", "README.md"}.contains(path.section('/', -1));
}

MadeShelf::Value MadeByStep::shelf() const
{
    switch (file.kind) {
    case MadeFileKind::Picture:
        return MadeShelf::Images;
    case MadeFileKind::Video:
        return MadeShelf::Video;
    case MadeFileKind::Sound:
        return tool == "Music" ? MadeShelf::Music : MadeShelf::Miscellaneous;
    case MadeFileKind::Document:
        return FileMakers::isDocument(file.path) ? MadeShelf::Documents : MadeShelf::Miscellaneous;
    }
    return MadeShelf::Miscellaneous;
}

bool MadeFiles::isForPeople(const QString &document)
{
    return FileMakers::isDocument(document) && !isWorkingNote(document) && !Memory::holds(document, DataFolder::path());
}

// Where the file lies that a step made, whether or not it is still there; empty when it made none.
static QString madeBy(const QString &tool, const QString &input, const QString &summary, const QString &folder, Places &places)
{
    if (FileMakers::makesMedia(tool))
        return places.of(pathIn(summary), {});
    if (!FileMakers::writes(tool))
        return {};
    const QString place = places.of(input, folder);
    // A changed file counts when it is worth another look.
    const bool isMade = tool == "Write" || MadeFileKind::of(place) != MadeFileKind::Document || MadeFiles::isForPeople(place);
    return isMade ? place : QString();
}

static QString madeBy(const LiveItem &step, const QString &folder, Places &places)
{
    return madeBy(step.text, step.input, step.summary.value_or(""), folder, places);
}

MadeFiles::ByEntry MadeFiles::byEntry(const QList<LiveItem> &entries, const QString &folder)
{
    struct Make {
        MadeByStep made;
        QString copy; // of what it was then, if there is one
    };
    QList<Make> makes;
    QMap<QString, int> counts;
    Places places;
    const auto add = [&](const LiveItem &step, const QString &place, const QString &copy, bool isFound) {
        makes.append(
            {{.id = step.id, .file = fileAt(place), .tool = step.text, .at = step.at, .speaker = step.speaker, .isFound = isFound}, copy});
        ++counts[place];
    };
    for (const LiveItem &step : entries) {
        if (step.kind != LiveItem::Tool || !step.succeeded)
            continue;
        QList<KeptVersion> kept;
        for (const KeptVersion &version : step.kept)
            if (QFileInfo::exists(version.copy))
                kept.append({places.of(version.file, {}), version.copy});
        const QString own = *step.succeeded ? madeBy(step, folder, places) : QString();
        QStringList files; // the one that the step wrote first
        if (!own.isEmpty())
            files.append(own);
        for (const KeptVersion &version : kept)
            if (!version.file.isEmpty() && !files.contains(version.file))
                files.append(version.file);
        for (const QString &file : files) {
            QStringList copies; // what the step found there, if that was new, and what it made of it
            for (const KeptVersion &version : kept)
                if (version.file == file)
                    copies.append(version.copy);
            for (const QString &copy : copies.mid(0, copies.size() - 1)) {
                add(step, file, copy, true);
                makes.last().made.isWrittenOver = true;
            }
            if (!copies.isEmpty() || QFileInfo::exists(file))
                add(step, file, copies.value(copies.size() - 1), file != own);
        }
    }

    ByEntry found;
    QMap<QString, int> counted;
    for (auto &[made, copy] : makes) {
        MadeFile &file = made.file;
        const int number = ++counted[file.path], all = counts[file.path];
        if (number < all || !QFileInfo::exists(file.path)) {
            if (copy.isEmpty())
                continue;
            file.copy = copy;
        }
        if (all > 1) {
            file.version = number;
            file.versions = all;
        }
        found[made.id].append(made);
    }
    return found;
}

static bool isShown(const MadeByStep &made)
{
    if (made.file.kind == MadeFileKind::Document)
        return (made.isFound || !FileMakers::makesMedia(made.tool)) && MadeFiles::isForPeople(made.file.path);
    return made.isFound || FileMakers::makesMedia(made.tool) || (FileMakers::writes(made.tool) && made.file.kind == MadeFileKind::Picture);
}

MadeFiles::ByEntry MadeFiles::shown(const QList<LiveItem> &entries, const QString &folder)
{
    ByEntry shown;
    for (const auto &[entry, files] : byEntry(entries, folder).asKeyValueRange()) {
        // What the user had made of a file is shown whatever it is, with what took its place. An edit leaves the rest as it is.
        QSet<QString> replaced;
        for (const MadeByStep &made : files)
            if (made.isWrittenOver && made.tool != "Edit")
                replaced.insert(made.file.path);
        for (const MadeByStep &made : files)
            if (replaced.contains(made.file.path) || isShown(made))
                shown[entry].append(made);
    }
    return shown;
}

QMap<int, MadeFile> MadeFiles::named(const QList<LiveItem> &entries)
{
    QMap<int, MadeFile> found;
    for (const LiveItem &step : entries)
        if (step.kind == LiveItem::Tool && step.succeeded == true && !FileMakers::makesMedia(step.text))
            if (const std::optional<MadeFile> file = named(step.summary.value_or("")))
                found[step.id] = *file;
    return found;
}

QList<MadeByStep> MadeFiles::latest(const QList<LiveItem> &entries, const QString &folder)
{
    QList<MadeByStep> latest;
    QSet<QString> seen;
    Places places;
    for (auto step = entries.crbegin(); step != entries.crend(); ++step) {
        if (step->kind != LiveItem::Tool || !step->succeeded.value_or(false))
            continue;
        const QString place = madeBy(*step, folder, places);
        if (place.isEmpty() || seen.contains(place) || !QFileInfo::exists(place))
            continue;
        seen.insert(place);
        latest.append({.id = step->id, .file = fileAt(place), .tool = step->text, .at = step->at, .speaker = step->speaker});
    }
    return latest;
}

QList<MadeByStep> MadeFiles::made(const QList<ToolStep> &steps)
{
    QList<MadeByStep> made = everMade(steps);
    made.removeIf([](const MadeByStep &each) { return !QFileInfo::exists(each.file.path); });
    return made;
}

QList<MadeByStep> MadeFiles::everMade(const QList<ToolStep> &steps)
{
    QList<MadeByStep> made;
    made.reserve(steps.size());
    QSet<QString> seen;
    seen.reserve(steps.size());
    Places places;
    for (qsizetype at = 0; at < steps.size(); ++at) {
        const ToolStep &step = steps[at];
        const QString place = madeBy(step.name, step.input, KeptVersion::parse(step.summary).first, {}, places);
        if (place.isEmpty() || seen.contains(place))
            continue;
        seen.insert(place);
        made.append({.id = int(at), .file = fileAt(place), .tool = step.name, .at = step.at});
    }
    return made;
}

QString MadeFiles::caption(const QString &tool, const QString &summary, const std::optional<MadeFile> &file)
{
    if (file && !FileMakers::makesMedia(tool)) {
        static const char *const kinds[]{"Image", "Video", "Sound", "Document"};
        return kinds[file->kind] + Text::following(" · ", QFileInfo(file->path).suffix().toUpper());
    }
    QStringList parts = (tool + summary.mid(pathIn(summary).size())).split(" · ");
    parts.removeIf([](const QString &part) { return part.contains("token"); });
    return parts.join(" · ");
}

static void saveFolder(const QString &folder, const QString &destination)
{
    if (QFileInfo::exists(destination))
        throw Failure(QString("“%1” is there already. Choose another name.").arg(QFileInfo(destination).fileName()));
    if (Files::isAtOrIn(Files::resolved(destination), Files::resolved(folder)))
        throw Failure("It can't be saved within itself.");
    try {
        Files::copy(folder, destination);
    } catch (const Failure &) {
        QDir(destination).removeRecursively();
        throw;
    }
}

void MadeFiles::save(const QString &file, const QString &destination)
{
    if (Files::resolved(file) == Files::resolved(destination))
        return;
    if (QFileInfo(file).isDir())
        return saveFolder(file, destination);
    QFile from(file);
    QSaveFile to(destination);
    if (!from.open(QIODevice::ReadOnly))
        throw Failure(QString("“%1” couldn't be read: %2.").arg(QFileInfo(file).fileName(), from.errorString()));
    bool isGood = to.open(QIODevice::WriteOnly);
    while (isGood && !from.atEnd()) {
        throwIfCancelled();
        const QByteArray piece = from.read(1 << 20);
        isGood = !piece.isEmpty();
        // A disk that is full takes a part of it first, and tells why with the next.
        for (qint64 written = 0; isGood && written < piece.size();) {
            const qint64 part = to.write(piece.constData() + written, piece.size() - written);
            isGood = part > 0;
            written += part;
        }
    }
    // Committing doesn't notice when what it still has to write finds no room.
    if (!isGood || !to.flush() || !to.commit())
        throw Failure(QString("“%1” couldn't be saved: %2.")
                          .arg(QFileInfo(destination).fileName(), from.error() ? from.errorString() : to.errorString()));
}
