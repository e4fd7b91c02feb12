#include "Library/Bundles/BundleWindows.h"

#include "Library/Bundles/BundleReader.h"
#include "Shared/Chats/ActiveChats.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

BundleWindows &BundleWindows::shared()
{
    // Never let go: its windows may still be there while the program ends.
    static BundleWindows &windows = *new BundleWindows;
    return windows;
}

BundleWindows::BundleWindows()
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, [this](const QString &workspace) {
        for (const Open &open : QList<Open>(open_))
            if (open.workspace == workspace)
                open.window->close();
    });
}

void BundleWindows::show(const ListedBundle &listed, const Workspace &workspace)
{
    const QString key = listed.bundle.key();
    for (const Open &open : open_)
        if (open.workspace == workspace.handle && open.bundle == key)
            return open.window->come();

    auto *reader = new BundleReader(listed, workspace);
    const auto chats = ofWorkspace<ActiveChats>(workspace);
    auto *window = new Window(
        {"Library/BundleWindowView", {{"reader", QVariant::fromValue(reader)}, {"activeChats", QVariant::fromValue(chats.get())}}},
        listed.bundle.title + " - Knowledge Bundle", {1040, 720}, {760, 480}, workspace);
    reader->setParent(window);
    connect(window, &QObject::destroyed, this, [chats] {}); // they stay as long as it shows them
    step_ = open_.isEmpty() ? 0 : (step_ + 1) % 8;
    window->centre(28 * step_);
    connect(window, &QWindow::visibleChanged, this, [this, window](bool isVisible) {
        if (!isVisible)
            end(window);
    });
    open_.append({workspace.handle, key, window});
    window->come();
}

void BundleWindows::end(const Window *window)
{
    const auto found = std::ranges::find(open_, window, &Open::window);
    if (found != open_.end())
        open_.takeAt(found - open_.begin()).window->deleteLater();
}
