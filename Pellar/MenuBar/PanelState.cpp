/*
 * Holds the models of the workspace on screen and exchanges them all together when another is
 * entered; entered() is sent last, so whoever hears it finds no mix of old and new.
 */
#include "MenuBar/PanelState.h"

#include "Chat/ChatWindows.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

PanelState::PanelState()
{
    makeModels();
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::entered, this, &PanelState::makeModels);
}

void PanelState::makeModels()
{
    const Workspace workspace = Workspaces::shown();
    // Stores the new folder and compares the old one in a single step: entering the same workspace
    // again keeps the models.
    if (std::exchange(folder_, workspace.folder) == workspace.folder)
        return;
    const auto before =
        std::tuple(inbox_, activeChats_, artifacts_, agents_, people_, teams_, projects_); // until the views have let go of them
    inbox_ = ofWorkspace<InboxWaiting>(workspace);
    activeChats_ = ofWorkspace<ActiveChats>(workspace);
    artifacts_ = ofWorkspace<Artifacts>(workspace);
    agents_ = ofWorkspace<AgentRoster>(workspace);
    people_ = ofWorkspace<PeopleRoster>(workspace);
    teams_ = ofWorkspace<TeamRoster>(workspace);
    projects_ = ofWorkspace<ProjectRoster>(workspace);
    emit entered();
}

void PanelState::start(const QString &text, const QStringList &files)
{
    ChatWindows::shared().start(text, files);
}
