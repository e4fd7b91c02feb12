#include "Projects/ProjectLists.h"

void ProjectList::setRoster(ProjectRoster *roster)
{
    roster_ = roster;
    connect(roster, &ProjectRoster::projectsChanged, this, &ProjectList::update);
    update();
}

void ProjectList::update()
{
    const auto texts = [](const Project &project) { return QStringList{project.name, project.handle, project.description}; };
    if (roster_)
        rows_.show(ListOrder::listed(roster_->projects(), order(), wanted(), &Project::name, texts));
}

ProjectMemberList::ProjectMemberList(QObject *parent) : QObject(parent)
{
    connect(this, &ProjectMemberList::wantedChanged, this, &ProjectMemberList::update);
}

void ProjectMemberList::setPersonnel(Personnel *personnel)
{
    personnel_ = personnel;
    connect(personnel->agents(), &AgentRoster::agentsChanged, this, &ProjectMemberList::update);
    connect(personnel->agents(), &AgentRoster::ownedChanged, this, &ProjectMemberList::update);
    connect(personnel->people(), &PeopleRoster::peopleChanged, this, &ProjectMemberList::update);
    connect(personnel->teams(), &TeamRoster::teamsChanged, this, &ProjectMemberList::update);
    connect(personnel->teams(), &TeamRoster::ownedChanged, this, &ProjectMemberList::update);
    update();
}

void ProjectMemberList::setProject(const Project &project)
{
    project_ = project;
    update();
}

void ProjectMemberList::update()
{
    if (!personnel_)
        return;
    rows_.show(personnel_->members(project_.members, project_.lead, project_));
    candidates_.show(found());
}

QList<ProjectCandidate> ProjectMemberList::found() const
{
    using Kind = ProjectCandidate::Kind;
    QList<ProjectCandidate> found;
    const auto offer = [&](const ProjectCandidate &candidate) {
        const QString text = (candidate.name + ' ' + candidate.handle + ' ' + candidate.detail).toLower();
        const QStringList words = wanted().toLower().split(' ', Qt::SkipEmptyParts);
        if (!project_.member(candidate.handle) && std::ranges::all_of(words, [&](const QString &word) { return text.contains(word); }))
            found.append(candidate);
    };
    for (const Agent &agent : personnel_->agents()->agents() + personnel_->agents()->owned())
        if (agent.isAvailable(project_.handle))
            offer({agent.handle, agent.name, agent.role, Kind::Agent});
    for (const Person &person : personnel_->people()->people())
        offer({person.handle, person.isYou ? person.name + " (you)" : person.name, person.role, Kind::Person});
    for (const Team &team : personnel_->teams()->teams() + personnel_->teams()->owned())
        if (team.isAvailable(project_.handle))
            offer({team.handle, team.name, team.description, Kind::Team});
    std::ranges::stable_sort(found, [](const ProjectCandidate &left, const ProjectCandidate &right) {
        return left.kind != right.kind ? left.kind < right.kind : Text::isBefore(left.name, right.name);
    });
    return found;
}
