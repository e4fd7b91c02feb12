#pragma once

#include "Projects/ProjectRoster.h"
#include "Shared/SortedList.h"
#include "Staff/Personnel.h"

class ProjectList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ProjectRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit ProjectList(QObject *parent = nullptr) : SortedList(parent) { }

    ProjectRoster *roster() const { return roster_; }
    void setRoster(ProjectRoster *roster);
    Rows<Project, &Project::handle> *rows() override { return &rows_; }

private:
    void update() override;

    QPointer<ProjectRoster> roster_;
    Rows<Project, &Project::handle> rows_;
};

// Somebody who can be put on a project.
struct ProjectCandidate {
    Q_GADGET
public:
    enum class Kind { Agent, Person, Team };
    Q_ENUM(Kind)

    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, detail)
    FIELD(Kind, kind)
public:
    bool operator==(const ProjectCandidate &) const = default;
};

// A project's members, and who else can join them.
class ProjectMemberList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Personnel *personnel MEMBER personnel_ WRITE setPersonnel REQUIRED)
    Q_PROPERTY(Project project MEMBER project_ WRITE setProject REQUIRED)
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of TeamMember, the lead first
    Q_PROPERTY(QAbstractItemModel *candidates READ candidates CONSTANT) // of ProjectCandidate: agents, then people, then teams
    SETTABLE(QString, wanted) // words that a candidate's texts must hold

public:
    explicit ProjectMemberList(QObject *parent = nullptr);

    void setPersonnel(Personnel *personnel);
    void setProject(const Project &project);
    Rows<TeamMember, &TeamMember::handle> *rows() { return &rows_; }
    Rows<ProjectCandidate, &ProjectCandidate::handle> *candidates() { return &candidates_; }

private:
    void update();
    QList<ProjectCandidate> found() const;

    QPointer<Personnel> personnel_;
    Project project_;
    Rows<TeamMember, &TeamMember::handle> rows_;
    Rows<ProjectCandidate, &ProjectCandidate::handle> candidates_;
};
