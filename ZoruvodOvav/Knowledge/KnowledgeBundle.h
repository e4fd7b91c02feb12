#pragma once

#include "Formats/Git.h"
#include "Platform/Gate.h"
#include "Records/Project.h"

// What agents and people know about one subject: a folder of Markdown documents with its bundle.json, in the workspace or in a
// project. Each change is kept as a snapshot.
struct KnowledgeBundle {
    Q_GADGET
    FIELD(QString, handle) // the folder's name
    FIELD(QString, title)
    FIELD(QString, description)
    FIELD(bool, locked) // its documents can't be changed
    FIELD(QString, folder)
    OPTIONAL_FIELD(QString, project) // the handle of the one that it belongs to
    FIELD(bool, isFromOutside) // others wrote what was brought in, or whoever brought it in had read such things
    FIELD(bool, isFromPrivate) // … or the user's private content
    Q_PROPERTY(QString key READ key)
public:
    // How it is named everywhere else: "notes", or "site/notes" for a project's.
    QString key() const { return project ? *project + '/' + handle : handle; }
    bool operator==(const KnowledgeBundle &) const = default;
};

namespace Knowledge {

// All changes are made one at a time, in all bundles.
extern SerialGate oneAtATime;

// Where a project keeps its bundles, or the current workspace.
QString folder(const std::optional<Project> &project = {});

// What the bundle.json of a folder says, if it has one: title, description and lock.
std::optional<KnowledgeBundle> settings(const QString &folder);
// Nothing when the folder isn't a bundle.
std::optional<KnowledgeBundle> read(const QString &folder, const std::optional<QString> &project = {});
// Those of one folder, by handle.
QList<KnowledgeBundle> bundles(const QString &folder, const std::optional<QString> &project = {});
// The workspace's, then the project's.
QList<KnowledgeBundle> discover(const std::optional<Project> &project = {});
// By key, handle or title.
std::optional<KnowledgeBundle> named(const QString &name, const std::optional<Project> &project);
std::optional<KnowledgeBundle> find(const QString &name, const QList<KnowledgeBundle> &among);
// The one that a path lies in, without its project. Nothing needs to be at the path.
std::optional<KnowledgeBundle> bundleContaining(const QString &path);

// Makes an empty folder for a new bundle.
QString newFolder(const QString &name, const std::optional<Project> &project);
// Writes all but the place.
void save(const KnowledgeBundle &bundle);

// The newest first.
QList<Git::Snapshot> history(const KnowledgeBundle &bundle, int limit);

}
