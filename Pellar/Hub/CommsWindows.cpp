#include "Hub/CommsWindows.h"

CommsWindows &CommsWindows::shared()
{
    // Never let go: its windows may still be there while the program ends.
    static CommsWindows &windows = *new CommsWindows;
    return windows;
}

CommsWindows *CommsWindows::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

void CommsWindows::show(Conversation *chat)
{
    show();
    hubs_[Workspaces::shown().handle]->personnel()->reveal(chat);
}

View CommsWindows::view(const Workspace &workspace)
{
    CommsHub *hub = hubs_[workspace.handle] = new CommsHub(workspace);
    return {"Hub/CommsView", {{"hub", QVariant::fromValue(hub)}}};
}

QString CommsWindows::frameName(const QString &workspace) const
{
    return workspace == Workspaces::defaultHandle ? "PellarCommsWindow" : "PellarCommsWindow." + workspace;
}

// The window is on its way out, and goes before what it shows.
void CommsWindows::forget(const QString &workspace)
{
    if (CommsHub *hub = hubs_.take(workspace))
        hub->deleteLater();
}
