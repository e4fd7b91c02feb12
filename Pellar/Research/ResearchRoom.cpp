/*
 * Ties one window's knowledge to the research desk that its workspace shares: a bundle that is
 * shown brings the Knowledge tab forward, and research that gains or loses a bundle has the
 * knowledge read again.
 */
#include "Research/ResearchRoom.h"

#include "Shared/Workspaces/OfWorkspace.h"

ResearchRoom::ResearchRoom(const Workspace &workspace) :
    toolbox_(workspace), desk_(ofWorkspace<ResearchDesk>(workspace)), activeChats_(ofWorkspace<ActiveChats>(workspace))
{
    connect(desk(), &ResearchDesk::wasRead, this, &ResearchRoom::followBundles);
    connect(toolbox(), &Toolbox::bundleChanged, this, [this] {
        if (toolbox_.bundle())
            set_tab(Knowledge);
    });
}

void ResearchRoom::open(const QString &bundle)
{
    toolbox_.knowledge()->refresh();
    // For a bundle that is shown already, no bundleChanged need follow, so the tab is set here.
    // Otherwise it is set once that signal comes.
    if (toolbox_.bundle() && toolbox_.bundle()->bundle().key() == bundle)
        set_tab(Knowledge);
    else
        toolbox_.showBundle(bundle);
}

// A run has made its bundle, or one is gone.
void ResearchRoom::followBundles()
{
    // -1 stands for no count yet. The first reading therefore refreshes nothing, while going from
    // 2 to 3 does.
    const qsizetype before = bundles_.value_or(-1);
    bundles_ = std::ranges::count_if(desk()->researches(), [](const ListedResearch &run) { return !run.bundle.isEmpty(); });
    if (before >= 0 && before != *bundles_)
        toolbox_.knowledge()->refresh();
}
