#include "Browser/BrowserWindows.h"

#include "Browser/BrowserProfiles.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>

using namespace std::chrono_literals;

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

void BrowserWindows::findWords(const std::function<void(const QStringList &pages)> &then)
{
    struct Look {
        QStringList pages{};
        qsizetype awaited = 0;
        bool isOver = false;
    };
    const auto look = std::make_shared<Look>();
    const auto goOn = [look, then] {
        if (!std::exchange(look->isOver, true))
            then(look->pages);
    };
    QList<BrowserTab *> tabs;
    for (const Browser *browser : browsers_)
        tabs += browser->tabs();
    tabs.removeIf([](const BrowserTab *tab) { return tab->isEmpty(); });
    look->awaited = tabs.size();
    for (BrowserTab *tab : tabs)
        tab->askForWords([look, goOn, name = tab->name()](bool hasWords) {
            if (hasWords)
                look->pages.append("“" + name + "”");
            if (--look->awaited == 0)
                goOn();
        });
    if (tabs.isEmpty())
        goOn();
    else
        QTimer::singleShot(3s, this, goOn); // no page holds the user up, but on a busy computer an answer takes a while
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
// Work in the chats isn't stopped: what it has left in its journal is told at the next start.
void BrowserWindows::end()
{
    for (Browser *browser : browsers_)
        browser->endPages();
    for (const QDeadlineTimer patience(3s); BrowserProfiles::isOpen() && !patience.hasExpired(); QThread::msleep(5))
        QCoreApplication::processEvents();
}
