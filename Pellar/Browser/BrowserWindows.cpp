#include "Browser/BrowserWindows.h"

#include "Browser/BrowserProfiles.h"

#include <QCoreApplication>

BrowserWindows &BrowserWindows::shared()
{
    // Never let go: its windows may still be there while the program ends.
    static BrowserWindows &windows = *new BrowserWindows;
    return windows;
}

BrowserWindows *BrowserWindows::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

BrowserWindows::BrowserWindows() : WorkspaceWindows({1240, 820}, {760, 520})
{
    connect(qApp, &QCoreApplication::aboutToQuit, this, &BrowserWindows::end);
}

View BrowserWindows::view(const Workspace &workspace)
{
    Browser *browser = browsers_[workspace.handle] = new Browser(workspace);
    return {"Browser/BrowserView", {{"browser", QVariant::fromValue(browser)}}};
}

bool BrowserWindows::comeForward(const Conversation *chat)
{
    for (const auto &[workspace, browser] : browsers_.asKeyValueRange())
        if (browser->chat() == chat) {
            browser->set_isChatting(true);
            come(workspace);
            return true;
        }
    return false;
}

// The window is on its way out, and goes before what it shows.
void BrowserWindows::forget(const QString &workspace)
{
    if (Browser *browser = browsers_.take(workspace)) {
        browser->end();
        browser->deleteLater();
    }
    BrowserProfiles::remove(workspace);
}

// What pages have kept within the last half minute isn't on the disk yet: a login, for one. It is written when their stores end.
void BrowserWindows::end()
{
    for (Browser *browser : browsers_)
        browser->end();
    QCoreApplication::processEvents();
}
