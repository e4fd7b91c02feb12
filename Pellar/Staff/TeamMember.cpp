#include "Staff/TeamMember.h"

#include "Platform/Text.h"

QString TeamMember::name() const
{
    return agent ? agent->name : person ? person->name : team ? team->name : '@' + handle;
}

QString TeamMember::detail() const
{
    return agent ? detail(*agent, of) : person ? person->role : team ? team->description : QString();
}

QString TeamMember::detail(const ::Agent &agent, const std::optional<Project> &project)
{
    const QString belongs = project ? project->name : agent.projects.isEmpty() ? QString() : Project::mark + agent.projects.first();
    return agent.role.isEmpty() ? belongs : agent.role + Text::following(" · ", belongs);
}
