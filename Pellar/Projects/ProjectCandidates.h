#pragma once

#include "Staff/Personnel.h"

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

// Those who aren't on a project yet and can join it.
class ProjectCandidates : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Personnel *personnel MEMBER personnel_ WRITE setPersonnel REQUIRED)
    Q_PROPERTY(Project project MEMBER project_ WRITE setProject REQUIRED)
    SETTABLE(QString, wanted) // words that a candidate's texts must hold
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of ProjectCandidate: agents, then people, then teams, each by name
    OBSERVED(QStringList, handles) // of all, whatever is wanted

public:
    explicit ProjectCandidates(QObject *parent = nullptr);

    void setPersonnel(Personnel *personnel);
    void setProject(const Project &project);
    Rows<ProjectCandidate, &ProjectCandidate::handle> *rows() { return &rows_; }

private:
    void update();
    QList<ProjectCandidate> all() const;

    QPointer<Personnel> personnel_;
    Project project_;
    Rows<ProjectCandidate, &ProjectCandidate::handle> rows_;
};
