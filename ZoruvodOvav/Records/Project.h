#pragma once

#include "Platform/Names.h"
#include "Records/ProjectMember.h"
#include "Records/RecordEvents.h"

// A piece of work that agents, people and teams share: one folder with its PROJECT.md.
struct Project {
    Q_GADGET
public:
    enum class Status { Planned, Active, Finished };
    using Member = ProjectMember;

    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, description)
    FIELD(QList<ProjectMember>, members) // by handle
    FIELD(QString, lead) // one of the members, or empty
    Status status = Status::Active;
    FIELD(QString, brief)
    FIELD(QString, folder) // where its files lie
    OPTIONAL_FIELD(QStringList, connectors)
    FIELD(QString, file) // its PROJECT.md
    Q_PROPERTY(QString reference READ reference)
public:
    static constexpr auto mark = "::";
    QString reference() const { return mark + handle; }
    QString ownFolder() const { return file.section('/', 0, -2); }
    QString memoryFolder() const { return ownFolder() + "/memory"; }
    bool keepsItsFiles() const; // in its own folder, with which they would go
    std::optional<Member> member(const QString &handle) const { return ProjectMembers::find(members, handle); }
    bool operator==(const Project &) const = default;
};
template <>
inline constexpr auto namesOf<Project::Status> = std::array{"planned", "active", "finished"};

struct ProjectCatalog {
    QList<Project> projects;
    QStringList problems; // one sentence for each record that can't be read
};

namespace Projects {

// Where the current workspace keeps them.
QString folder();

ProjectCatalog discover(const QString &folder = Projects::folder());
// One project's own folder. Makes the folder for its files. Fails with the sentence that `problems` would have.
Project read(const QString &folder);
// By handle, with or without "::".
std::optional<Project> named(const QString &handle, const QString &folder);

struct New {
    QString name{};
    QString handle{};
    QString description{};
    QString files{}; // a folder for its files; empty for one in its own
    QStringList members{};
};
Project create(const New &wanted, const QString &folder, const RecordEvents &events = {});

struct Change { // what is absent stays as it is
    std::optional<QString> name{};
    std::optional<QString> description{};
    std::optional<QString> brief{};
};
Project change(const Project &project, const Change &change);
Project setStatus(Project::Status status, const Project &project);

}
