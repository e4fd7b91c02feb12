#include "Projects/ProjectThreads.h"

#include "Sessions/Groups/ProjectChats.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Staff/TeamRoster.h"

ProjectThreads::ProjectThreads(const Workspace &workspace) :
    workspace_(workspace), projects_(ofWorkspace<ProjectRoster>(workspace)), agents_(ofWorkspace<AgentRoster>(workspace))
{
    const auto follow = [this] { settle(chosen()); };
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
    findGroupChats();
}

void ProjectThreads::choose(const QString &project)
{
    ++choices_;
    if (chosen() == project)
        return;
    groupChats_.show({});
    settle(project);
    findGroupChats();
}

void ProjectThreads::findGroupChats()
{
    reading_ = {};
    if (!project())
        return;
    const auto find = [project = *project(), workspace = workspace_] {
        return Workspaces::within(workspace, [&] { return TeamRoster::listed(ProjectChats::list(project)); });
    };
    reading_ = Errand(find, [this](std::future<QList<AgentChat>> found) { groupChats_.show(found.get()); });
}

void ProjectThreads::show(const QString &project, const std::function<void()> &then)
{
    const auto turn = [this, project, then] {
        choose(project);
        then();
    };
    if (projects()->project(project))
        return turn();
    projects()->refresh([this, here = QPointer(this), project, turn, choices = choices_] {
        if (here && choices == choices_ && projects()->project(project))
            turn();
    });
}

// Follows the record of the chosen project, and opens its main chat. Whoever hears of a change finds all of it done.
void ProjectThreads::settle(const QString &handle)
{
    const std::optional<Project> project = projects()->project(handle);
    const QString chosen = project ? handle : QString();
    ChatTabs *tabs = project ? tabsOf(*project) : nullptr;
    if (project && !projects()->leaving().contains(handle))
        tabs->openMain(ProjectsChat{.project = *project, .id = "main"});
    const bool isOther = std::exchange(chosen_, chosen) != chosen, hasOtherTabs = std::exchange(shown_, tabs) != tabs;
    const bool hasChanged = std::exchange(project_, project) != project;
    if (isOther)
        emit chosenChanged();
    if (hasChanged)
        emit projectChanged();
    if (hasOtherTabs)
        emit tabsChanged();
    set_canBegin(starter().has_value());
}

ChatTabs *ProjectThreads::tabsOf(const Project &project)
{
    std::unique_ptr<ChatTabs> &tabs = tabs_[project.handle];
    if (tabs)
        return tabs.get();
    tabs = std::make_unique<ChatTabs>(workspace_);
    connect(tabs.get(), &ChatTabs::closed, this, &ProjectThreads::findGroupChats);
    connect(tabs.get(), &ChatTabs::frontChanged, this, [this, tabs = tabs.get()] {
        if (tabs == shown_ && tabs->front().isEmpty()) // the profile lists them
            findGroupChats();
    });
    // A thread that was broken out of the main chat opens, whatever is shown by now.
    connect(tabs.get(), &ChatTabs::brokenOut, this, [this, handle = project.handle](const BrokenOut &thread) {
        if (const std::optional<Project> project = projects()->project(handle); project && !thread.chat.isEmpty())
            tabsOf(*project)->open({.id = thread.chat, .title = thread.title, .updated = QDateTime::currentDateTimeUtc()},
                ProjectsChat{.project = *project, .id = thread.chat});
    });
    return tabs.get();
}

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
    if (project() && !projects()->leaving().contains(chosen()))
        Workspaces::within(workspace_, [&] { shown_->begin(NewAgentChat{.agent = agent, .project = project()}); });
}

void ProjectThreads::openGroupChat(const AgentChat &chat)
{
    if (project())
        shown_->open(chat, ProjectsChat{.project = *project(), .id = chat.id});
}

void ProjectThreads::open(const SessionInfo &thread)
{
    if (project())
        Workspaces::within(workspace_, [&] {
            shown_->open({.id = thread.id, .title = thread.title, .updated = thread.updated}, SavedChat{.info = thread});
        });
}

bool ProjectThreads::reveal(Conversation *chat)
{
    for (const auto &[handle, tabs] : tabs_) {
        const QString id = tabs->idOf(chat);
        if (id.isEmpty() || !projects()->project(handle))
            continue;
        choose(handle);
        tabs->show(id);
        return true;
    }
    return false;
}

bool ProjectThreads::holdsSession(const QString &session) const
{
    return std::ranges::any_of(tabs_, [&](const auto &tabs) { return !tabs.second->idOf(session).isEmpty(); });
}
