#pragma once

#include "Records/ProjectTask.h"
#include "Staff/Pages/ProfileSide.h"

// A task that somebody was given.
struct AssignedTask {
    Q_GADGET
    FIELD(ProjectTask, task)
    FIELD(Project, project)
    Q_PROPERTY(bool isDone READ isDone)
    Q_PROPERTY(QString title READ title)
    Q_PROPERTY(QString detail READ detail)
    Q_PROPERTY(QString symbol READ symbol)
    Q_PROPERTY(ProfileItem item READ item)
public:
    ProfileItem item() const; // names the project, and opens it
    bool isDone() const { return task.status == ProjectTask::Status::Done; }
    const QString &title() const { return task.title; }
    QString detail() const; // "Site · To do"
    QString symbol() const { return ProfileItem::of(task).symbol; }
    bool operator==(const AssignedTask &) const = default;
};

// A project or a team that somebody takes part in.
struct Participation {
    Q_GADGET
    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, part) // what they do there
    OPTIONAL_FIELD(Project, project) // one of these two
    OPTIONAL_FIELD(Team, team)
public:
    bool operator==(const Participation &) const = default;
};

// What a person has to do in a workspace.
class PersonWork : public ProfileReader {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<AssignedTask>, tasks) // those that are done come last
    OBSERVED(QList<Participation>, projects) // by name, as the teams
    OBSERVED(QList<Participation>, teams)

public:
    using ProfileReader::ProfileReader;

protected:
    std::function<Show()> reading(const Whose &whose) override;
    void clear() override { show({}); }

private:
    struct Read {
        QList<AssignedTask> tasks{};
        QList<Participation> projects{}, teams{};
    };
    static Read read(const QString &person);
    void show(const Read &read);
};
