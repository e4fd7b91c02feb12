#include "Formats/SparedFiles.h"

#include "Formats/Git.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <QSet>
#include <unistd.h>

namespace {

// A second link to each file keeps its words, whatever is put in its place.
struct Spares {
    explicit Spares(const QString &folder) :
        top(Files::resolved(folder)), links(top + "/.git/spared"), since(top + "/.git/spared-since") { }

    QString place(const QString &name) const { return top + '/' + name; }
    QString link(const QString &name) const { return links + '/' + name; }
    QStringList names() const;
    QStringList changed() const;
    bool isCurrent(const QString &name) const { return Files::stamp(place(name)) == Files::stamp(link(name)); }

    const QString top, links;
    const QString since; // the last line of git's journal then
};

}

// Nothing on the way there leads elsewhere: others may have made the folder.
static bool isThere(const QString &path)
{
    const QString around = path.section('/', 0, -2);
    return Files::resolved(around) == around;
}

static QStringList filesIn(const QString &folder)
{
    QStringList names;
    QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext())
        names.append(files.next().mid(folder.size() + 1));
    return names;
}

QStringList Spares::names() const
{
    return isThere(links + "/a") ? filesIn(links) : QStringList();
}

QStringList Spares::changed() const
{
    QStringList changed = names();
    changed.removeIf([&](const QString &name) { return isCurrent(name); });
    return changed;
}

static QString journal(const Spares &spares)
{
    return Files::textIfReadable(spares.top + "/.git/logs/HEAD").value_or("").trimmed();
}

// Whether git went elsewhere since: a snapshot leaves the files as they are.
static bool hasMoved(const Spares &spares)
{
    static const QRegularExpression snapshot("\tcommit(?: \\((?:initial|amend)\\))?: ");
    const QString steps = journal(spares), last = Files::textIfReadable(spares.since).value_or("");
    const qsizetype known = last.isEmpty() ? -1 : steps.lastIndexOf(last);
    const QStringList lines = steps.mid(known < 0 ? 0 : known + last.size()).split('\n', Qt::SkipEmptyParts);
    return !std::ranges::all_of(lines, [](const QString &line) { return line.contains(snapshot); });
}

static QSet<QString> ignoredIn(const QString &folder)
{
    constexpr qsizetype most = 1'000; // programs fill folders with more, and can do so again
    const QString found = Git::run({"ls-files", "-o", "-i", "--exclude-standard", "--directory", "-z"}, folder);
    QSet<QString> ignored;
    for (const QString &name : found.split(QChar(0), Qt::SkipEmptyParts)) {
        if (!name.endsWith('/')) {
            ignored.insert(name);
            continue;
        }
        const QStringList files = filesIn(folder + '/' + name.chopped(1));
        if (files.size() <= most)
            for (const QString &file : files)
                ignored.insert(name + file);
    }
    return ignored;
}

// The link to the file as it is now; none when it's gone.
static void renew(const QString &name, const Spares &spares)
{
    const QString place = spares.place(name), link = spares.link(name);
    QFile::remove(link);
    if (QFileInfo::exists(place) && !QFileInfo(place).isSymLink())
        ::link(QFile::encodeName(place), QFile::encodeName(link));
    else
        QDir(spares.links).rmpath(name.section('/', 0, -2));
}

void Git::spareIgnored(const QString &folder)
{
    const Spares spares(folder);
    if (!QFileInfo(spares.top + "/.git").isDir() || !isThere(spares.link("a")))
        return;
    const QSet<QString> ignored = ignoredIn(spares.top);
    for (const QString &name : spares.names())
        if (!ignored.contains(name)) {
            QFile::remove(spares.link(name));
            QDir(spares.links).rmpath(name.section('/', 0, -2));
        }
    for (const QString &name : ignored) {
        if (spares.isCurrent(name))
            continue;
        Files::makeFolder(spares.link(name).section('/', 0, -2));
        if (isThere(spares.link(name)))
            renew(name, spares);
    }
    Files::write(spares.since, journal(spares).section('\n', -1).toUtf8());
}

// What git has ever had in the place of these files, as its names of their contents.
static QMap<QString, QSet<QString>> versions(const QStringList &files, const QString &folder)
{
    QMap<QString, QSet<QString>> versions;
    const QString log = Git::run(QStringList{"--literal-pathspecs", "log", "--all", "--reflog", "--raw", "--no-abbrev", "--no-renames",
                                     "-m", "-z", "--format=", "--"} +
            files,
        folder);
    const QStringList words = log.split(QChar(0), Qt::SkipEmptyParts); // ":100644 100644 … … M", "a.md"
    for (qsizetype at = 0; at + 1 < words.size(); at += 2)
        versions[words[at + 1]] += {words[at].section(' ', 2, 2), words[at].section(' ', 3, 3)};
    return versions;
}

bool Git::areSparesOld(const QString &folder)
{
    return !Spares(folder).changed().isEmpty();
}

void Git::putBackIgnored(const QString &folder)
{
    const Spares spares(folder);
    const QStringList changed = spares.changed();
    if (changed.isEmpty())
        return;
    if (!hasMoved(spares)) {
        for (const QString &name : changed)
            renew(name, spares);
        return;
    }
    const QStringList held = run(QStringList{"--literal-pathspecs", "ls-files", "-z", "--"} + changed, spares.top).split(QChar(0));
    const QMap<QString, QSet<QString>> known = versions(changed, spares.top);
    for (const QString &name : changed) {
        const QString place = spares.place(name);
        if (held.contains(name) || !known.contains(name) || !isThere(place))
            continue;
        if (QFileInfo::exists(place) && !known[name].contains(run({"hash-object", "--", name}, spares.top).trimmed()))
            continue; // somebody has written it since
        Files::makeFolder(place.section('/', 0, -2));
        ::rename(QFile::encodeName(spares.link(name)), QFile::encodeName(place));
    }
}
