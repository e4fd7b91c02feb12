#pragma once

#include "Platform/Names.h"
#include "Platform/Record.h"

#include <QStringList>

struct ProjectMember {
    Q_GADGET
    FIELD(QString, handle) // an agent's, a person's or a team's
    FIELD(QString, part) // what it does in the project
public:
    bool operator==(const ProjectMember &) const = default;
};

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
    bool keepsItsFiles() const;
    std::optional<Member> member(const QString &handle) const;
    bool operator==(const Project &) const = default;
};
template <>
inline constexpr auto namesOf<Project::Status> = std::array{"planned", "active", "finished"};
