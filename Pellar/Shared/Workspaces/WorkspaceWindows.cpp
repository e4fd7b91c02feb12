/*
 * Keeps one window for each workspace shown so far, by its handle. `show` makes the window when it
 * is first needed and later brings the same one back; renamings and removals arrive through
 * WorkspaceChanges.
 */
#include "Shared/Workspaces/WorkspaceWindows.h"

#include "Platform/DataFolder.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

WorkspaceWindows::WorkspaceWindows(QSize size, QSize smallest) : size_(size), smallest_(smallest)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::renamed, this, &WorkspaceWindows::follow);
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, &WorkspaceWindows::close);
}

Window *WorkspaceWindows::make(const Workspace &workspace)
{
    auto *window = new Window(view(workspace), title(workspace), size_, smallest_, workspace);
    // The new window isn't in the map yet, so it doesn't count itself. With two others visible the
    // offset is 56, with none 0.
    const int visible = std::count_if(windows_.begin(), windows_.end(), [](const Window *other) { return other->isVisible(); });
    window->keepFrame(frameName(workspace.handle), 28 * visible);
    connect(window, &QWindow::activeChanged, this, [this, window] {
        if (window->isActive())
            follow();
    });
    return window;
}

void WorkspaceWindows::show()
{
    const Workspace workspace = Workspaces::shown();
    if (!windows_.contains(workspace.handle))
        windows_.insert(workspace.handle, make(workspace));
    Window *window = windows_[workspace.handle];
    // A window from an earlier call may still bear an old name.
    window->setTitle(title(workspace));
    window->come();
}

// A workspace that isn't in the list may still be there: its folder may just not have been readable.
void WorkspaceWindows::follow()
{
    for (const Workspace &workspace : Workspaces::discover(DataFolder::path()))
        if (Window *window = windows_.value(workspace.handle))
            window->setTitle(title(workspace));
}

void WorkspaceWindows::close(const QString &workspace)
{
    // Taken out of the map first, so that nothing finds it there while it closes. The deletion
    // itself waits for the event loop.
    if (Window *window = windows_.take(workspace)) {
        window->close();
        window->deleteLater();
    }
    forget(workspace);
}
