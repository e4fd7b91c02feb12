#include "Projects/ProjectCandidates.h"

#include "Platform/Text.h"

ProjectCandidates::ProjectCandidates(QObject *parent) : QObject(parent)
{
    connect(this, &ProjectCandidates::wantedChanged, this, &ProjectCandidates::update);
}

void ProjectCandidates::setPersonnel(Personnel *personnel)
{
    personnel_ = personnel;
    connect(personnel, &Personnel::recordsChanged, this, &ProjectCandidates::update);
    update();
}

void ProjectCandidates::setProject(const Project &project)
{
    project_ = project;
    update();
}

void ProjectCandidates::update()
{
    QList<ProjectCandidate> found = all();
    QStringList handles;
    for (const ProjectCandidate &candidate : found)
        handles.append(candidate.handle);
    set_handles(handles);
    const QStringList words = Text::folded(wanted()).split(' ', Qt::SkipEmptyParts);
    found.removeIf([&](const ProjectCandidate &candidate) {
        const QString text = Text::folded(candidate.name + ' ' + candidate.handle + ' ' + candidate.detail);
        return !std::ranges::all_of(words, [&](const QString &word) { return text.contains(word); });
    });
    rows_.show(found);
}

QList<ProjectCandidate> ProjectCandidates::all() const
{
    using Kind = ProjectCandidate::Kind;
    if (!personnel_)
        return {};
    QList<ProjectCandidate> all;
    for (const Agent &agent : personnel_->agents()->agents() + personnel_->agents()->owned())
        if (agent.isAvailable(project_.handle))
            all.append({agent.handle, agent.name, agent.role, Kind::Agent});
    for (const Person &person : personnel_->people()->people())
        all.append({person.handle, person.isYou ? person.name + " (you)" : person.name, person.role, Kind::Person});
    for (const Team &team : personnel_->teams()->teams() + personnel_->teams()->owned())
        if (team.isAvailable(project_.handle))
            all.append({team.handle, team.name, team.description, Kind::Team});
    all.removeIf([&](const ProjectCandidate &candidate) { return project_.member(candidate.handle).has_value(); });
    std::ranges::stable_sort(all, [](const ProjectCandidate &left, const ProjectCandidate &right) {
        return left.kind != right.kind ? left.kind < right.kind : Text::isBefore(left.name, right.name);
    });
    return all;
}
