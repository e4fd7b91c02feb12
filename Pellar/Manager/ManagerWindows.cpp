#include "Manager/ManagerWindows.h"

ManagerWindows &ManagerWindows::shared()
{
    // Never let go: its windows may still be there while the program ends.
    static ManagerWindows &windows = *new ManagerWindows;
    return windows;
}

ManagerWindows *ManagerWindows::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

View ManagerWindows::view(const Workspace &workspace)
{
    ManagerPlace *place = places_[workspace.handle] = new ManagerPlace(workspace);
    return {"Manager/ManagerView", {{"place", QVariant::fromValue(place)}}};
}

// The window is on its way out, and goes before what it shows.
void ManagerWindows::forget(const QString &workspace)
{
    if (ManagerPlace *place = places_.take(workspace))
        place->deleteLater();
}
