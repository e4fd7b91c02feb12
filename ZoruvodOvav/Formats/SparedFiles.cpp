#include "Formats/SparedFiles.h"

#include "Formats/Git.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Wait.h"

#include <QDir>
#include <QDirIterator>
#include <QSet>
#include <filesystem>
#include <limits>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// A second link to each file keeps its words, whatever is put in its place. Programs that write into the file itself change both.
struct Spares {
    explicit Spares(const QString &folder) :
        top(Files::resolved(folder)), links(top + "/.git/spared"), notes(top + "/.git/spared-notes") { }

    QString place(const QString &name) const { return top + '/' + name; }
    QString link(const QString &name) const { return links + '/' + name; }
    QStringList names() const;
    QStringList changed() const;
    void drop(const QString &name) const;
    void renew(const QString &name) const;

    QStringList noted() const { return Files::textIfReadable(notes).value_or("").split(QChar(0)); }
    QMap<QString, QString> waiting() const;
    void note(const QString &journal, const QMap<QString, QString> &waiting) const;

    const QString top, links;
    const QString notes; // the length of git's journal the last time, and its last line; then the names and contents of what waits
};

}

// Nothing on the way there leads elsewhere: others may have made the folder.
static bool isThere(const QString &path)
{
    const QString around = path.section('/', 0, -2);
    return Files::resolved(around) == around;
}

static bool isFile(const QString &path)
{
    const QFileInfo file(path);
    return file.isFile() && !file.isSymLink();
}

// But for those of a repository. Where there are more than `most`, some of them.
static QStringList filesIn(const QString &folder, qsizetype most = std::numeric_limits<qsizetype>::max())
{
    QStringList names;
    QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext() && names.size() <= most)
        if (const QString name = files.next().mid(folder.size() + 1); !('/' + name).contains("/.git/"))
            names.append(name);
    return names;
}

QStringList Spares::names() const
{
    return isThere(links + "/a") ? filesIn(links) : QStringList();
}

static bool isSame(const QString &file, const QString &other)
{
    const std::optional<Files::Stamp> one = Files::stamp(file), two = Files::stamp(other);
    return one && two && one->size == two->size && one->modified == two->modified;
}

QStringList Spares::changed() const
{
    QStringList changed = names();
    changed.removeIf([&](const QString &name) { return isSame(place(name), link(name)); });
    return changed;
}

void Spares::drop(const QString &name) const
{
    QFile::remove(link(name));
    if (name.contains('/'))
        QDir(links).rmpath(name.section('/', 0, -2));
}

// Keeps the file as it is now; nothing when it's gone.
void Spares::renew(const QString &name) const
{
    namespace fs = std::filesystem;
    drop(name);
    const fs::path from = QFile::encodeName(place(name)).toStdString(), to = QFile::encodeName(link(name)).toStdString();
    constexpr uintmax_t largestCopied = 1'000'000;
    std::error_code error;
    if (!isFile(place(name)) || !isThere(place(name)))
        return;
    Files::makeFolder(link(name).section('/', 0, -2));
    if (!isThere(link(name)))
        return;
    fs::create_hard_link(from, to, error);
    if (!error || fs::file_size(from, error) > largestCopied || error)
        return;
    // Some disks have no links.
    fs::copy_file(from, to, error);
    if (!error)
        fs::last_write_time(to, fs::last_write_time(from, error), error);
    if (error)
        drop(name);
}

QMap<QString, QString> Spares::waiting() const
{
    QMap<QString, QString> waiting;
    const QStringList words = noted();
    for (qsizetype at = 1; at + 1 < words.size(); at += 2)
        waiting[words[at]] = words[at + 1];
    return waiting;
}

static QString endOf(const QString &journal)
{
    return journal.isEmpty() ? QString() : QString::number(journal.size()) + ' ' + journal.section('\n', -1);
}

void Spares::note(const QString &journal, const QMap<QString, QString> &waiting) const
{
    if (journal.isEmpty() && waiting == this->waiting())
        return; // a new file would be in the way of whoever is deleting the whole folder
    QStringList words{endOf(journal)};
    for (const auto &[name, content] : waiting.asKeyValueRange())
        words += {name, content};
    if (words != noted())
        Files::write(notes, words.join(QChar(0)).toUtf8());
}

static QSet<QString> setOf(const QStringList &names)
{
    return {names.begin(), names.end()};
}

static QString journal(const Spares &spares)
{
    return Files::textIfReadable(spares.top + "/.git/logs/HEAD").value_or("").trimmed();
}

namespace {

// What git may have put into the folder since the spares were made.
struct Way {
    explicit Way(const Spares &spares);
    void add(const QString &state, const QString &folder);
    // Whether git had something in the file's place, or in that of a folder around it.
    bool met(const QString &name) const;

    QMap<QString, QSet<QString>> files; // with git's names of their contents
    bool isWhole; // the journal tells all
};

}

void Way::add(const QString &state, const QString &folder)
{
    try {
        const QString tree = Git::run({"ls-tree", "-rz", state}, folder); // "100644 blob 1f0c…\ta.md"
        for (const QString &entry : tree.split(QChar(0), Qt::SkipEmptyParts))
            files[entry.section('\t', 1)].insert(entry.section('\t', 0, 0).section(' ', 2));
    } catch (const Failure &) {
        isWhole = false; // it is there no more
    }
}

Way::Way(const Spares &spares)
{
    const QString steps = journal(spares), since = spares.noted().first(), last = since.section(' ', 1);
    // Git may have taken old lines out of it since.
    const qsizetype known = last.isEmpty() ? -1 : steps.lastIndexOf(last, since.section(' ', 0, 0).toLongLong() - last.size());
    isWhole = known >= 0;
    QSet<QString> states;
    for (const QString &line : steps.mid(isWhole ? known + last.size() : 0).split('\n', Qt::SkipEmptyParts)) {
        const QString state = line.section(' ', 1, 1), done = line.section('\t', 1);
        if (done.startsWith("commit (merge)"))
            states.insert(state + "^2");
        else if (!done.startsWith("commit") && !done.contains("(continue)")) // these leave the files as they are
            states.insert(state);
        isWhole = isWhole && !done.startsWith("reset"); // also of a merge that was given up: nothing names the other side
    }
    if (!isWhole)
        for (const QString &state :
            Git::run({"for-each-ref", "--format=%(objectname)", "refs/heads", "refs/remotes"}, spares.top).split('\n', Qt::SkipEmptyParts) +
                QStringList{"FETCH_HEAD"})
            states.insert(state);
    for (const QString &state : states)
        add(state, spares.top);
}

bool Way::met(const QString &name) const
{
    const auto inside = files.lowerBound(name + '/');
    bool met = files.contains(name) || (inside != files.end() && inside.key().startsWith(name + '/'));
    for (QString around = name.section('/', 0, -2); !around.isEmpty() && !met; around = around.section('/', 0, -2))
        met = files.contains(around);
    return met;
}

// Git's name of what a file holds, and nothing when it isn't there or can't be read.
static QString content(const QString &file, const QString &name, const QString &folder)
{
    try {
        return isFile(file) ? Git::run({"hash-object", "--path=" + name, "--", file}, folder).trimmed() : QString();
    } catch (const Failure &) {
        return {};
    }
}

static bool isInGit(const QString &content, const QString &folder)
{
    try {
        Git::run({"cat-file", "-e", content}, folder);
        return true;
    } catch (const Failure &) {
        return false;
    }
}

// Whether a state held this in the file's place. Others may hold the same elsewhere: each empty file is like any other.
static bool wasInPlace(const QString &content, const QString &name, const QString &folder)
{
    const QStringList arguments{"--literal-pathspecs", "log", "--all", "--reflog", "-m", "-n1", "--format=%h", "--find-object=" + content};
    return !Git::run(arguments + QStringList{"--", name}, folder).isEmpty();
}

// The Trash names the folder that it comes from, where it can be put back.
static void trash(const QString &name, const Spares &spares)
{
    const QString around = spares.place(name).section('/', 0, -2);
    const QString beside = around + '/' + Files::freeName(around, name.section('/', -1));
    const auto move = [](const QString &from, const QString &to) { return ::rename(QFile::encodeName(from), QFile::encodeName(to)) == 0; };
    const bool isBeside = isThere(beside) && move(spares.link(name), beside);
    try {
        Files::trash(isBeside ? beside : spares.link(name));
    } catch (const Failure &) {
        if (isBeside)
            move(beside, spares.link(name));
        throw;
    }
}

static bool putBack(const QString &name, const Spares &spares)
{
    const QString place = spares.place(name), around = place.section('/', 0, -2);
    return isThere(place) && QDir().mkpath(around) && ::rename(QFile::encodeName(spares.link(name)), QFile::encodeName(place)) == 0;
}

static bool isAtWork(const Spares &spares)
{
    return QFileInfo::exists(spares.top + "/.git/index.lock");
}

// Whether git has done nothing since its journal was read, nor does for a moment, and nobody is deleting the whole folder.
static bool isAtRest(const Spares &spares, const QString &steps)
{
    sleepFor(200ms);
    return !isAtWork(spares) && QFileInfo::exists(spares.top + "/.git/HEAD") && journal(spares) == steps;
}

// Gives those that are in the snapshots, where git's are, with git's names of their contents. They have to wait until git leaves this
// state, or until they are taken out. `waiting` are those of the last time.
static QMap<QString, QString> settle(
    const Spares &spares, const QString &steps, const QMap<QString, QString> &waiting, bool isTakenOut, QStringList &trashed)
{
    const QStringList changed = spares.changed();
    if (changed.isEmpty())
        return {};
    const Way way(spares);
    const QSet<QString> held = setOf(Git::run({"ls-files", "-z"}, spares.top).split(QChar(0), Qt::SkipEmptyParts));
    // The user has put these in, or they would be out by now.
    const QSet<QString> staying = isTakenOut ? setOf(Git::ignored(changed, spares.top)) : QSet<QString>();
    QMap<QString, QString> left;
    bool isSure = false;
    for (const QString &name : changed) {
        const bool isGone = !QFileInfo::exists(spares.place(name)), wasTaken = waiting.contains(name) || way.met(name);
        const QString now = content(spares.place(name), name, spares.top);
        const bool seemsRemoved = isGone && !wasTaken && way.isWhole;
        if (seemsRemoved && !isSure && !isAtRest(spares, steps)) // git may be just about to note its step
            return {};
        isSure = isSure || seemsRemoved;
        const bool isHeld = held.contains(name); // what git takes away isn't
        const bool isKnown = !isGone && !now.isEmpty() && isInGit(now, spares.top);
        const bool isGits = wasTaken && (isGone ? !isHeld : isKnown && (now == waiting.value(name) || way.files.value(name).contains(now)));
        if (isHeld && isKnown && !staying.contains(name)) {
            left[name] = isGits ? now : QString(); // the user has had a single file brought back, or given it to git
            continue;
        }
        // Otherwise the user has gone on with what git put there.
        if (!isGits || isHeld || !putBack(name, spares))
            if ((wasTaken || (isGone ? !way.isWhole : isKnown && wasInPlace(now, name, spares.top))) &&
                content(spares.link(name), name, spares.top) != now) {
                trash(name, spares);
                trashed.append(name);
            }
        spares.renew(name);
    }
    return left;
}

static QSet<QString> ignoredIn(const QString &folder)
{
    constexpr qsizetype most = 2'000; // programs fill folders with more, and can do so again
    const ProgramResult found = Programs::run({.program = "git",
        .arguments = {"-c", "core.fsmonitor=false", "ls-files", "-o", "-i", "--exclude-standard", "--directory", "-z"},
        .folder = folder,
        .environment = {{"GIT_WORK_TREE", folder}}});
    if (!found.succeeded())
        throw Failure("git ls-files failed: " + QString::fromUtf8(found.errors).trimmed());
    QMap<QString, QStringList> places;
    for (const QString &name : QString::fromUtf8(found.output).split(QChar(0), Qt::SkipEmptyParts)) {
        const QString place = name.left(name.lastIndexOf('/') + 1);
        if (name.endsWith('/'))
            places[place] = filesIn(folder + '/' + name.chopped(1), most);
        else
            places[place].append(name.mid(place.size()));
    }
    QSet<QString> ignored;
    for (const auto &[place, files] : places.asKeyValueRange())
        if (files.size() <= most)
            for (const QString &file : files)
                ignored.insert(place + file);
    return ignored;
}

bool Git::areSparesOld(const QString &folder)
{
    const Spares spares(folder);
    return !spares.names().isEmpty() && (spares.noted().first() != endOf(journal(spares)) || !spares.changed().isEmpty());
}

void Git::spareIgnored(const QString &folder, bool isTakenOut, QStringList &trashed)
{
    const Spares spares(folder);
    if (!QFileInfo(spares.top + "/.git").isDir() || !isThere(spares.link("a")) || (isAtWork(spares) && !isTakenOut))
        return;
    if (isAtWork(spares))
        run({"update-index", "--force-write-index"}, folder); // waits until it is done
    const QString steps = journal(spares);
    if (steps.isEmpty() && !spares.noted().first().isEmpty() && !isAtRest(spares, steps))
        return;
    const QMap<QString, QString> waiting = settle(spares, steps, spares.waiting(), isTakenOut, trashed);
    const QSet<QString> ignored = ignoredIn(spares.top);
    if (isAtWork(spares) || journal(spares) != steps)
        return; // whoever looks next sees what has become of them
    for (const QString &name : spares.names())
        if (!ignored.contains(name) && isSame(spares.place(name), spares.link(name)))
            spares.drop(name);
    for (const QString &name : ignored)
        if (!QFileInfo::exists(spares.link(name)))
            spares.renew(name);
    if (!ignored.isEmpty() || !spares.names().isEmpty())
        spares.note(steps, waiting);
}

QStringList Git::foldersOfSpares(const QString &folder)
{
    const Spares spares(folder);
    QSet<QString> folders;
    for (const QString &name : spares.names())
        folders.insert(spares.place(name).section('/', 0, -2));
    return folders.values();
}
