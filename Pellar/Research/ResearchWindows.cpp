#include "Research/ResearchWindows.h"

ResearchWindows &ResearchWindows::shared()
{
    // Never let go: its windows may still be there while the program ends.
    static ResearchWindows &windows = *new ResearchWindows;
    return windows;
}

ResearchWindows *ResearchWindows::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

void ResearchWindows::showKnowledge()
{
    show();
    rooms_[Workspaces::shown().handle]->set_tab(ResearchRoom::Knowledge);
}

bool ResearchWindows::comeForward(const Conversation *chat)
{
    for (const auto &[workspace, room] : rooms_.asKeyValueRange())
        if (room->desk()->reveal(chat)) {
            room->set_tab(ResearchRoom::Research);
            come(workspace);
            return true;
        }
    return false;
}

View ResearchWindows::view(const Workspace &workspace)
{
    ResearchRoom *room = rooms_[workspace.handle] = new ResearchRoom(workspace);
    return {"Research/ResearchView", {{"room", QVariant::fromValue(room)}}};
}

// The window is on its way out, and goes before what it shows.
void ResearchWindows::forget(const QString &workspace)
{
    if (ResearchRoom *room = rooms_.take(workspace))
        room->deleteLater();
}
