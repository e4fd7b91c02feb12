#include "Knowledge/BundleFolder.h"

#include "Formats/DecodedText.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <dirent.h>
#include <memory>
#include <sys/stat.h>

// Calls `take` for each file and link with its path in the folder. Asking for the kind of each entry alone would take longer than all else.
template <class Take>
static void walk(const QString &folder, bool withHidden, const Take &take, const QString &inside = {})
{
    const QByteArray place = QFile::encodeName(folder + '/' + inside);
    const std::unique_ptr<DIR, decltype([](DIR *open) { ::closedir(open); })> open(::opendir(place.constData()));
    while (const dirent *entry = open ? ::readdir(open.get()) : nullptr) {
        const QByteArrayView name(entry->d_name);
        if (name == "." || name == ".." || name == ".git" || (name.startsWith('.') && !withHidden))
            continue;
        const QString path = inside + QFile::decodeName(entry->d_name);
        struct stat facts {
            .st_mode = DTTOIF(entry->d_type)
        };
        if (entry->d_type == DT_UNKNOWN)
            ::lstat((place + entry->d_name).constData(), &facts);
        if (S_ISDIR(facts.st_mode))
            walk(folder, withHidden, take, path + '/');
        else if (S_ISREG(facts.st_mode) || S_ISLNK(facts.st_mode))
            take(path, S_ISLNK(facts.st_mode));
    }
}

static bool leadsOut(const QString &folder, const QString &name)
{
    return !Files::isAtOrIn(Files::resolved(folder + '/' + name), Files::resolved(folder));
}

QString BundleFolder::composed(const QString &name)
{
    return name.normalized(QString::NormalizationForm_C);
}

QList<BundleFolder::File> BundleFolder::files(const QString &folder)
{
    QList<File> files;
    walk(folder, false, [&](const QString &name, bool isLink) {
        if (const QString path = folder + '/' + name; !isLink || (!leadsOut(folder, name) && QFileInfo(path).isFile()))
            files.append({composed(name), path});
    });
    std::ranges::sort(files, {}, &File::name);
    return files;
}

QStringList BundleFolder::ownFiles(const QString &folder)
{
    QStringList names;
    walk(folder, true, [&](const QString &name, bool isLink) {
        if (!isLink)
            names.append(name);
    });
    return names;
}

QStringList BundleFolder::linksOut(const QString &folder)
{
    QStringList names;
    walk(folder, true, [&](const QString &name, bool isLink) {
        if (isLink && leadsOut(folder, name))
            names.append(name);
    });
    return names;
}

QStringList BundleFolder::repositories(const QString &folder)
{
    QStringList names;
    QDirIterator found(folder, {".git"}, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (found.hasNext())
        names.append(found.next().mid(folder.size() + 1));
    return names;
}

// Neither letter case nor the form of accents tells anything apart in a bundle.
static QString asWritten(const QString &folder, const QString &name)
{
    if (QFileInfo::exists(folder + '/' + name))
        return name;
    QString place;
    const QStringList steps = name.split('/');
    for (qsizetype at = 0; at < steps.size(); ++at) {
        const QDir::Filters kind = at + 1 < steps.size() ? QDir::Dirs : QDir::Files;
        const QStringList names = QDir(folder + '/' + place).entryList(kind | QDir::NoDotAndDotDot);
        const QString step = BundleFolder::composed(steps[at]);
        const auto isMeant = [&](const QString &other) { return BundleFolder::composed(other).compare(step, Qt::CaseInsensitive) == 0; };
        const auto own = std::ranges::find_if(names, isMeant);
        place += (at > 0 ? "/" : "") + (own == names.end() ? steps[at] : *own);
    }
    return place;
}

std::optional<QString> BundleFolder::text(const QString &folder, const QString &name)
{
    const QString file = asWritten(folder, name);
    if (leadsOut(folder, file))
        return {};
    try {
        const std::optional<QByteArray> bytes = Files::read(folder + '/' + file);
        if (!bytes)
            return {};
        return decodedText(*bytes).replace("\r\n", "\n");
    } catch (const Failure &) {
        return {};
    }
}

void BundleFolder::write(const QString &folder, const QString &name, const QByteArray &contents)
{
    const QString file = asWritten(folder, name), path = folder + '/' + file;
    if (leadsOut(folder, file) && QFileInfo(path).isSymLink())
        QFile::remove(path);
    if (leadsOut(folder, file))
        throw Failure("“" + name + "” would be written outside of the bundle: a link there leads out of it.");
    Files::makeFolder(path.section('/', 0, -2));
    Files::write(path, contents);
}

BundleFolder::Removed BundleFolder::remove(const QString &folder, const QString &written)
{
    const QString name = asWritten(folder, written);
    // No snapshot holds what lies in a repository of its own.
    for (QString around = name.section('/', 0, -2); !around.isEmpty(); around = around.section('/', 0, -2))
        if (QFileInfo::exists(folder + '/' + around + "/.git")) {
            Files::trash(folder + '/' + name);
            return Removed::ToTrash;
        }
    QFile file(folder + '/' + name);
    if (!file.remove())
        throw Failure("“" + name + "” couldn't be deleted: " + file.errorString() + '.');
    if (!name.contains('/'))
        return Removed::ToHistory;
    QDir around(folder + '/' + name.section('/', 0, -2));
    QStringList left = around.entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    const bool holdsRepository = left.contains(".git"); // whose history is nowhere else
    left.removeIf([&](const QString &other) {
        return other.startsWith('.') || (name.endsWith(".md", Qt::CaseInsensitive) && other.compare("index.md", Qt::CaseInsensitive) == 0);
    });
    if (left.isEmpty() && !holdsRepository)
        around.removeRecursively();
    return Removed::ToHistory;
}
