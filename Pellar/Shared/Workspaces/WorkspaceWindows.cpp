#include "Shared/Workspaces/WorkspaceWindows.h"

#include "Platform/DataFolder.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

WorkspaceWindows::WorkspaceWindows(QSize size, QSize smallest) : size_(size), smallest_(smallest)
{
    for (const auto signal : {&WorkspaceChanges::renamed, &WorkspaceChanges::removed})
        connect(&WorkspaceChanges::shared(), signal, this, &WorkspaceWindows::follow);
}

Window *WorkspaceWindows::make(const Workspace &workspace)
{
    auto *window = new Window(view(workspace), title(workspace), size_, smallest_, workspace);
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
    window->setTitle(title(workspace));
    window->come();
}

void WorkspaceWindows::follow()
{
    const QList<Workspace> all = Workspaces::discover(DataFolder::path());
    for (const QString &handle : windows_.keys()) {
        const auto workspace = std::find_if(all.begin(), all.end(), [&](const Workspace &one) { return one.handle == handle; });
        if (workspace != all.end()) {
            windows_[handle]->setTitle(title(*workspace));
            continue;
        }
        Window *window = windows_.take(handle);
        window->close();
        window->deleteLater();
    }
    forget(all);
}
