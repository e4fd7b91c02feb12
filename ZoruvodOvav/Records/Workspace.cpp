/*
 * Finds, reads, makes and switches between workspaces, and decides which paths belong to the
 * others. The default workspace is the data folder itself; the rest are folders in its
 * "workspaces" folder, next to a small file with the handle of the last one used. Work runs in the
 * workspace bound to it or else in the shown one, which is kept in memory behind a mutex and
 * loaded on first use. Changes write to the disk and return a freshly read Workspace, but the
 * shown copy changes only through open().
 */
#include "Records/Workspace.h"

#include "Formats/Frontmatter.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Records/Agent.h"
#include "Records/Person.h"
#include "Records/RecordFile.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

const Bound<Workspace> Workspaces::bound;

// The one that the windows show. Read from the disk when it is first asked for.
static std::mutex activeMutex;
// Touched only with activeMutex held. It is a copy, so a rename on the disk doesn't reach it until
// open() is called with the new one.
static std::optional<Workspace> active;

static QString folderOfOthers(const QString &data)
{
    return data + "/workspaces";
}

static void writeNew(const Workspace &workspace, const QString &name, const QString &description, const QString &symbol)
{
    QStringList lines{"---"};
    lines += Frontmatter::line("name", name);
    lines += Frontmatter::line("description", description);
    if (!symbol.isEmpty())
        lines += Frontmatter::line("symbol", symbol);
    lines += "---";
    lines += RecordFile::hint({
        Frontmatter::oneLine(name) + "'s brief goes here: what every session in this workspace should know (who it's for,",
        "how to write, what to leave alone). It's added to the instructions of every session in it.",
        "To limit the connectors its sessions can use, add a line above: connectors: [calendar, github].",
        "This comment isn't sent.",
    });
    Files::write(workspace.file(), lines.join('\n').toUtf8());
}

// A bound workspace wins, so work that was started for one workspace stays there when the windows
// switch to another.
Workspace Workspaces::current()
{
    const Workspace *workspace = bound.get();
    return workspace ? *workspace : shown();
}

Workspace Workspaces::shown()
{
    const std::lock_guard lock(activeMutex);
    if (!active)
        active = lastUsed(DataFolder::path());
    return *active;
}

void Workspaces::open(const Workspace &workspace, bool remembered, const QString &data)
{
    {
        // Released before the handle is written, so readers of the shown workspace don't wait for
        // the disk.
        const std::lock_guard lock(activeMutex);
        active = workspace;
    }
    if (remembered)
        remember(workspace, data);
}

QList<Workspace> Workspaces::discover(const QString &data)
{
    QList<Workspace> workspaces{read(data, defaultHandle)};
    // A folder with an invalid name isn't a workspace, and one called like the default is skipped
    // because that handle already stands for the data folder, which comes first in the list.
    for (const QString &name : QDir(folderOfOthers(data)).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
        if (Agents::isValid(name) && name != defaultHandle)
            workspaces.append(read(folderOfOthers(data) + '/' + name, name));
    return workspaces;
}

// Doesn't fail on a missing or damaged file: a missing one gives a workspace with its fallback
// name and no brief.
Workspace Workspaces::read(const QString &folder, const QString &handle)
{
    Workspace workspace{.handle = handle, .folder = folder};
    const std::optional<QString> text = Files::textIfReadable(workspace.file());
    const std::optional<Frontmatter> settings = Frontmatter::read(text.value_or(""));
    const Frontmatter record = settings.value_or(Frontmatter());
    workspace.name = record.text("name");
    if (workspace.name.isEmpty())
        workspace.name = workspace.isDefault() ? "Default" : handle;
    workspace.description = record.text("description");
    workspace.brief = RecordFile::withoutComments(record.body);
    workspace.connectors = record.names("connectors");
    workspace.symbol = record.text("symbol");
    // In another encoding, cut off, or emptied by a crash. What its owner has forbidden isn't allowed because of that.
    const bool isBroken = !settings && (!text || text->section('\n', 0, 0).trimmed() == "---" || text->startsWith(QChar::Null));
    if (isBroken && QFileInfo::exists(workspace.file())) {
        // An empty list allows no connectors, whereas an absent one sets no limit, so the
        // difference matters here.
        workspace.connectors = QStringList();
        workspace.brief = "The workspace's brief, and which connectors may be used here, stand in " + workspace.file() +
            ", which is damaged or isn't UTF-8 text. So there are no connectors now. Tell the user.";
    }
    return workspace;
}

std::optional<Workspace> Workspaces::named(const QString &handle, const QString &data)
{
    for (const Workspace &workspace : discover(data))
        if (workspace.handle == handle.toLower())
            return workspace;
    return {};
}

QString Workspaces::lastUsedFile(const QString &data)
{
    return folderOfOthers(data) + "/last-used";
}

// Falls back to the default when nothing was noted or when the noted workspace is gone.
Workspace Workspaces::lastUsed(const QString &data)
{
    const std::optional<QString> handle = Files::textIfReadable(lastUsedFile(data));
    const std::optional<Workspace> remembered = handle ? named(handle->trimmed(), data) : std::nullopt;
    return remembered ? *remembered : read(data, defaultHandle);
}

void Workspaces::remember(const Workspace &workspace, const QString &data)
{
    // Without the file the default opens anyway, so nothing needs noting. If the file exists, it
    // names a workspace and has to be overwritten, or that one would open next time.
    if (workspace.isDefault() && !QFileInfo::exists(lastUsedFile(data)))
        return;
    try {
        Files::makeFolder(folderOfOthers(data));
        Files::write(lastUsedFile(data), workspace.handle.toUtf8());
    } catch (const Failure &) {
        // Next time another workspace opens first. Nothing else depends on it.
    }
}

Workspace Workspaces::create(
    const QString &name, const QString &handle, const QString &description, const QString &symbol, const QString &data)
{
    if (!Agents::isValid(handle) || handle == defaultHandle)
        throw Failure(handle + " can't be a workspace's handle: use lowercase letters, numbers and single hyphens (and not “default”).");
    const Workspace workspace{.handle = handle, .folder = folderOfOthers(data) + '/' + handle};
    if (QFileInfo::exists(workspace.folder))
        throw Failure("There's already a workspace called " + handle + ".");
    Files::makeFolder(folderOfOthers(data));
    // QDir::mkdir makes just the last level, hence the parent before it, and fails if the folder
    // exists. So of two creations at the same moment only one gets past this line.
    if (!QDir().mkdir(workspace.folder))
        throw Failure(QString("“%1” couldn't be made: %2.").arg(handle, qt_error_string()));
    writeNew(workspace, name, description, symbol);
    // The data folder is the default workspace's, so the user's own record is taken over from
    // there.
    People::copyYou(data + "/people", workspace.folder + "/people");
    return read(workspace.folder, handle);
}

Workspace Workspaces::rename(const Workspace &workspace, const QString &name)
{
    const QString wanted = Text::trimmedOfSpaces(name);
    if (wanted.isEmpty())
        throw Failure("A workspace needs a name.");
    // A workspace can lack its file, as the default one may. Then a new one is written, with the
    // description that the caller's copy has.
    if (QFileInfo::exists(workspace.file())) {
        Frontmatter::set("name", Frontmatter::line("name", wanted), workspace.file());
    } else {
        Files::makeFolder(workspace.folder);
        writeNew(workspace, wanted, workspace.description, {});
    }
    return read(workspace.folder, workspace.handle);
}

Workspace Workspaces::setSymbol(const Workspace &workspace, const QString &symbol)
{
    const QString wanted = Text::trimmedOfSpaces(symbol);
    // Clearing the symbol of a workspace without a file needs no writing, so no file is made for
    // it.
    if (QFileInfo::exists(workspace.file())) {
        Frontmatter::set("symbol", wanted.isEmpty() ? QStringList() : Frontmatter::line("symbol", wanted), workspace.file());
    } else if (!wanted.isEmpty()) {
        Files::makeFolder(workspace.folder);
        writeNew(workspace, workspace.name, workspace.description, wanted);
    }
    return read(workspace.folder, workspace.handle);
}

void Workspaces::remove(const Workspace &workspace, const QString &data)
{
    if (workspace.isDefault())
        throw Failure("The default workspace can't be deleted.");
    Files::trash(workspace.folder);
    {
        const std::lock_guard lock(activeMutex);
        // Another workspace is shown, or none was asked for yet, so the windows needn't switch.
        if (!active || active->handle != workspace.handle)
            return;
    }
    // Called after the lock's scope has ended, because open() locks the same mutex, and std::mutex
    // can't be locked twice by one thread. Remembering the default also replaces a noted handle of
    // the deleted workspace.
    open(read(data, defaultHandle), true, data);
}

// From the default workspace, whose own folder is the root, the others are in "workspaces". From
// any other, the whole root is foreign, the default's records included.
QString WorkspaceFence::others() const
{
    return root == own ? folderOfOthers(root) : root;
}

// With the root "/d" and the own folder "/d/workspaces/a", "/d/teams" is kept out and
// "/d/workspaces/a/x" isn't. With "/d" as the own folder, everything under the root is in it, so
// the exception for own paths can't apply and "/d/workspaces" alone decides.
bool WorkspaceFence::keepsOut(const QString &path) const
{
    return Files::isAtOrIn(path, others()) && (root == own || !Files::isAtOrIn(path, own));
}

// Searches the command's text for the root in the ways it can be written, and checks each path
// that begins with it. Escaped spaces are undone first so that a root with a space in its name is
// found.
bool WorkspaceFence::isNamed(const QString &command) const
{
    const QString line = QString(command).replace("\\ ", " "), home = Files::resolved(QDir::homePath());
    QStringList forms{root};
    if (root.startsWith(home + '/'))
        for (const QString &written : {QString("~"), QString("$HOME"), QString("${HOME}"), QDir::homePath()}) // which may be a link
            forms.append(written + root.mid(home.size()));
    static const QRegularExpression end("[ \"';|&<>()\\n]");
    for (const QString &form : forms) {
        for (qsizetype at = line.indexOf(form); at >= 0; at = line.indexOf(form, at)) {
            at += form.size();
            const qsizetype stop = line.indexOf(end, at);
            // What follows the match, up to a space, quote or shell sign, is put behind the real
            // root. With the root "/home/u/d", "cat ~/d/workspaces/b/x; ls" matches "~/d" and
            // checks "/home/u/d/workspaces/b/x". Without such a sign, -1 takes the rest of the
            // line. The search goes on after a permitted path, since a later one may be foreign.
            if (keepsOut(Files::resolved(root + line.mid(at, stop < 0 ? -1 : stop - at))))
                return true;
        }
    }
    return false;
}
