/*
 * Turns folders with a PROJECT.md into projects and back. read fills in what the record leaves out
 * and makes the default folder for files; discover and named use it through RecordFile. create,
 * change and setStatus write the record first and then return what read makes of it, so the
 * project passed to them is out of date afterwards.
 */
#include "Records/Project.h"

#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Records/Agent.h"
#include "Records/RecordFile.h"
#include "Records/Workspace.h"

#include <QDir>
#include <QFileInfo>

// True for the default "files" folder inside the project's own, false for a folder elsewhere that
// the user chose. Both paths are resolved first, so that two spellings of one place compare as
// equal.
bool Project::keepsItsFiles() const
{
    return Files::isAtOrIn(PathPattern::resolved(folder, QDir::homePath()), PathPattern::resolved(ownFolder(), QDir::homePath()));
}

QString Projects::folder()
{
    return Workspaces::current().folder + "/projects";
}

// Failing to make the folder must not make the project itself unreadable.
static void makeFolder(const Project &project)
{
    try {
        Files::makeFolder(project.folder);
    } catch (const Failure &) {
        // It may lie on a disk that isn't there now.
    }
}

// The handle is the folder's name. An unknown status counts as active, and a missing name is
// replaced by the handle.
Project Projects::read(const QString &folder)
{
    const QString handle = QFileInfo(folder).fileName(), file = folder + "/PROJECT.md";
    if (!Agents::isValid(handle))
        throw Failure(handle + ": a project's handle needs lowercase letters, numbers and single hyphens.");
    const std::optional<Frontmatter> record = RecordFile::read(file);
    if (!record)
        throw Failure(handle + ": PROJECT.md can't be read, or has no frontmatter (the --- block with its settings).");
    // The members once stood under "team".
    const QList<ProjectMember> members = ProjectMembers::read(*record, record->fields.contains("members") ? "members" : "team");
    // Empty means that the project keeps its files in its own folder; this also decides below
    // whether the folder is made.
    const QString files = record->text("folder");
    // The lead is looked up in the workspace, two levels up: "/w/projects/site" without its last
    // two names is "/w". That is where the agents, people and teams lie.
    Project project{.handle = handle,
        .name = record->text("name"),
        .description = record->text("description"),
        .members = members,
        .lead = ProjectMembers::lead(*record, members, folder.section('/', 0, -3), handle),
        .status = valueNamed<Project::Status>(record->text("status").toLower()).value_or(Project::Status::Active),
        .brief = RecordFile::withoutComments(record->body),
        .folder = files.isEmpty() ? folder + "/files" : PathPattern::resolved(files, QDir::homePath()),
        .connectors = record->names("connectors"),
        .file = file};
    if (project.name.isEmpty())
        project.name = handle;
    if (files.isEmpty()) // one that the user chose may have another name now, and an empty one in its place would pass for it
        makeFolder(project);
    return project;
}

ProjectCatalog Projects::discover(const QString &folder)
{
    ProjectCatalog catalog;
    catalog.projects = RecordFile::all(folder, "PROJECT.md", read, catalog.problems);
    return catalog;
}

// The mark has two characters, so "::Site" is looked up as "site".
std::optional<Project> Projects::named(const QString &handle, const QString &folder)
{
    return RecordFile::named((handle.startsWith(Project::mark) ? handle.mid(2) : handle).toLower(), folder, read);
}

// A bad or taken handle is refused before anything is written.
Project Projects::create(const New &wanted, const QString &folder, const RecordEvents &events)
{
    const QString own = folder + '/' + wanted.handle;
    if (!Agents::isValid(wanted.handle))
        throw Failure(wanted.handle + " can't be a project's handle: use lowercase letters, numbers and single hyphens.");
    if (QFileInfo::exists(own + "/PROJECT.md"))
        throw Failure("There's already a project called " + wanted.handle + ".");
    // Members start without a part, and what leaves no handle is dropped. Whether someone has that
    // handle isn't checked here.
    QList<ProjectMember> members;
    for (const QString &member : wanted.members)
        if (const QString handle = Frontmatter::oneLine(RecordFile::handleIn(member)); !handle.isEmpty())
            members.append({.handle = handle});

    QStringList lines{"---"};
    lines += Frontmatter::line("name", wanted.name);
    lines += Frontmatter::line("description", wanted.description);
    // Without this line read falls back to "files" in the project's own folder.
    if (!wanted.files.isEmpty())
        lines += Frontmatter::line("folder", wanted.files);
    lines += ProjectMembers::lines(members);
    lines += "---";
    lines += RecordFile::hint({
        Frontmatter::oneLine(wanted.name) + "'s brief goes here: what done looks like, the conventions to follow, what to leave",
        "alone, and anything everyone working on it should know. It's added to the instructions of",
        "every session in the project. Give each member a part above (\"rex: the front end\").",
        "This comment isn't sent.",
    });
    // Making the memory folder also makes the project's own folder above it, which the record
    // needs.
    Files::makeFolder(own + "/memory");
    Files::write(own + "/PROJECT.md", lines.join('\n').toUtf8());
    const Project project = read(own);
    // read makes the default folder only. A folder that the user chose is made here, once, when
    // the project begins; if it is missing later, read leaves it missing.
    makeFolder(project);
    // The record is on disk by now, so whoever receives the event can already read the project.
    events.projectMade(project);
    return project;
}

// The new brief takes the place of the record's body; an absent value leaves its part as it is.
Project Projects::change(const Project &project, const Change &change)
{
    Frontmatter::change({{"name", change.name}, {"description", change.description}}, change.brief, project.file);
    return read(project.ownFolder());
}

Project Projects::setStatus(Project::Status status, const Project &project)
{
    // Active is what read assumes without the setting, so its line is taken out instead of
    // written. Finished gives "status: finished".
    const bool isUsual = status == Project::Status::Active;
    Frontmatter::set("status", isUsual ? QStringList() : Frontmatter::line("status", nameOf(status)), project.file);
    return read(project.ownFolder());
}
