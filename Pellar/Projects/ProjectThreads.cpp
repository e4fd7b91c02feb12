/*
 * Keeps one window's chosen project in step with the shared rosters of projects and agents, and
 * opens chats in that project's tabs. The roster signals it listens to and each new choice end in
 * settle(), which looks the handle up again and sets the project, its tabs and canBegin. The group
 * chats are read apart from that, by an Errand that fills groupChats_ when it is done. What begins
 * or opens a chat in the chosen project does nothing while there is none.
 */
#include "Projects/ProjectThreads.h"

#include "Sessions/Groups/ProjectChats.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Staff/TeamRoster.h"

ProjectThreads::ProjectThreads(const Workspace &workspace) :
    PartnerTabs(workspace), projects_(ofWorkspace<ProjectRoster>(workspace)), agents_(ofWorkspace<AgentRoster>(workspace))
{
    // settle() without a handle looks the present choice up again, so one slot serves both
    // rosters.
    const auto follow = [this] { settle(); };
    connect(projects(), &ProjectRoster::projectsChanged, this, follow);
    connect(projects(), &Roster::leavingChanged, this, follow);
    connect(agents_.get(), &AgentRoster::agentsChanged, this, follow);
    connect(agents_.get(), &AgentRoster::ownedChanged, this, follow);
    if (projects()->isRead()) // another window has read them, who knows when
        projects()->refresh();
}

void ProjectThreads::refresh()
{
    projects()->refresh();
    findChats();
}

void ProjectThreads::choose(const QString &project)
{
    // Comes before the early return, so that choosing the same project again is noted as a choice,
    // too.
    noteChoice();
    if (chosen() == project)
        return;
    // The former project's chats go at once, because the new list comes only when its reading has
    // ended.
    groupChats_.show({});
    // Has to come before findChats(), which reads the project that is set here.
    settle(project);
    findChats();
}

void ProjectThreads::findChats()
{
    // Lets go of the errand for the former project even when none is chosen now.
    reading_ = {};
    if (!project())
        return;
    const auto find = [project = *project(), workspace = workspace()] {
        return Workspaces::within(workspace, [&] { return TeamRoster::listed(ProjectChats::list(project)); });
    };
    reading_ = Errand(find, [this](std::future<QList<AgentChat>> found) { groupChats_.show(found.get()); });
}

void ProjectThreads::show(const QString &project, const std::function<void()> &then)
{
    // Holds copies of the handle and of what follows, since it may run after show() has returned,
    // once the roster was read anew.
    const auto turn = [this, project, then] {
        choose(project);
        then();
    };
    whenKnown(project, *projects_, turn);
}

// Follows the record of the chosen project, and opens its main chat. Whoever hears of a change finds all of it done.
void ProjectThreads::settle(const QString &handle)
{
    const std::optional<Project> project = projects()->project(handle);
    // A handle that the roster doesn't know turns into the empty one, so a project that disappears
    // ends the choice as well.
    const QString chosen = project ? handle : QString();
    ChatTabs *tabs = project ? tabsOf(handle) : nullptr;
    // A project that is leaving keeps its tabs, but its main chat isn't opened again.
    if (project && !projects()->leaving().contains(handle))
        tabs->openMain(ProjectsChat{.project = *project, .id = "main"});
    // The members are exchanged before the first signal goes out. When only the record changes,
    // such as the project's lead, chosen stays the same and projectChanged goes out without
    // chosenChanged.
    const bool isOther = std::exchange(chosen_, chosen) != chosen, hasOtherTabs = setTabs(tabs);
    const bool hasChanged = std::exchange(project_, project) != project;
    if (isOther)
        emit chosenChanged();
    if (hasChanged)
        emit projectChanged();
    if (hasOtherTabs)
        emit tabsChanged();
    // starter() looks at the project, so this has to wait until project_ is exchanged.
    set_canBegin(starter().has_value());
}

// It opens whatever is shown by now.
void ProjectThreads::openBrokenOut(const QString &handle, const BrokenOut &thread)
{
    // Goes by the handle that is passed and not by the choice, so the thread lands in its own
    // project even when the user has turned to another.
    if (const std::optional<Project> project = projects()->project(handle); project && !thread.chat.isEmpty())
        tabsOf(handle)->open({.id = thread.chat, .title = thread.title, .updated = QDateTime::currentDateTimeUtc()},
            ProjectsChat{.project = *project, .id = thread.chat});
}

// The lead comes first. When there is none, or the agent roster doesn't find it, the first member
// that the roster does find takes its place.
std::optional<Agent> ProjectThreads::starter() const
{
    if (!project())
        return {};
    const std::optional<Agent> lead = project()->lead.isEmpty() ? std::nullopt : agents_->anyAgent(project()->lead);
    if (lead)
        return lead;
    for (const ProjectMember &member : project()->members)
        if (const std::optional<Agent> agent = agents_->anyAgent(member.handle))
            return agent;
    return {};
}

void ProjectThreads::newThread()
{
    if (const std::optional<Agent> agent = starter())
        newThreadWith(*agent);
}

void ProjectThreads::newThreadWith(const Agent &agent)
{
    // Asks about leaving again, because canBegin only tells whether there is an agent.
    if (project() && !projects()->leaving().contains(chosen()))
        Workspaces::within(workspace(), [&] { tabs()->begin(NewAgentChat{.agent = agent, .project = project()}); });
}

void ProjectThreads::openGroupChat(const AgentChat &chat)
{
    if (project())
        tabs()->open(chat, ProjectsChat{.project = *project(), .id = chat.id});
}

void ProjectThreads::open(const SessionInfo &thread)
{
    if (project())
        Workspaces::within(workspace(),
            [&] { tabs()->open({.id = thread.id, .title = thread.title, .updated = thread.updated}, SavedChat{.info = thread}); });
}
