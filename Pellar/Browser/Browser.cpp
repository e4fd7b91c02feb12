#include "Browser/Browser.h"

#include "Browser/BrowserAddress.h"
#include "Browser/BrowserBridge.h"
#include "Browser/BrowserProfiles.h"
#include "Chat/NewWork.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Web/SystemAuthorities.h"

#include <thread>

Browser::Browser(const Workspace &workspace) :
    workspace_(workspace), bookmarks_(workspace.folder), history_(workspace.folder), activeChats_(ofWorkspace<ActiveChats>(workspace)),
    storage_(BrowserProfiles::name(workspace.handle)), bridge_(std::make_shared<BrowserBridge>(*this))
{
    BrowserProfiles::makeFolder(storage_);
    std::thread(SystemAuthorities::handToEngine).detach(); // the first page waits for it
    open();
}

Browser::~Browser()
{
    endChat();
    delete store_;
}

QList<BrowserTab *> Browser::tabs() const
{
    QList<BrowserTab *> tabs;
    for (const OpenTab &open : tabs_.rows())
        tabs.append(open.tab);
    return tabs;
}

BrowserTab *Browser::insert(qsizetype at)
{
    auto *tab = new BrowserTab(*this);
    tabs_.insert(at, {{.tab = tab}});
    show(tab);
    return tab;
}

BrowserTab *Browser::open(const QUrl &url)
{
    BrowserTab *tab = insert(tabs_.rows().size());
    if (!url.isEmpty())
        tab->load(url);
    return tab;
}

BrowserTab *Browser::adopt(const BrowserTab &opener)
{
    const qsizetype at = tabs().indexOf(&opener);
    return hasEnded_ ? nullptr : insert(at < 0 ? tabs_.rows().size() : at + 1);
}

void Browser::show(BrowserTab *tab)
{
    if (std::exchange(tab_, tab) != tab)
        emit tabChanged();
}

void Browser::close(BrowserTab *tab)
{
    const qsizetype at = tabs().indexOf(tab);
    if (at < 0)
        return;
    const bool isLeft = tab->isLeaving() && this->tab() == tab;
    tab->stop();
    if (tabs_.rows().size() == 1)
        open();
    else if (this->tab() == tab)
        show(tabs()[at == 0 ? 1 : at - 1]);
    if (isLeft)
        emit left();
    tabs_.remove(at);
    tab->endPage();
    tab->deleteLater();
}

void Browser::goTo(const QUrl &url)
{
    (tab() ? tab() : open())->load(url);
}

void Browser::go(const QString &text)
{
    if (const std::optional<QUrl> url = BrowserAddress::typed(text))
        goTo(*url);
}

void Browser::beginChat(bool isAfresh)
{
    if (chat_ && !isAfresh)
        return;
    endChat();
    bridge_->known_ = {};
    chat_ = Workspaces::within(workspace_, [] { return std::make_unique<Conversation>(newWork()); });
    chat_->setBrowser(bridge_);
    connect(chat_.get(), &Conversation::closed, this, [this, chat = chat_.get()] {
        if (chat_.get() == chat)
            endChat();
    });
    connect(chat_.get(), &Conversation::isBusyChanged, this, [this] {
        if (tab() && bridge_->known_.isNull()) // what is in sight while the user first speaks is what they speak of
            bridge_->known_ = tab()->id;
    });
    emit chatChanged();
}

// The views let go of it first.
void Browser::endChat()
{
    if (!chat_)
        return;
    Conversation *chat = chat_.release();
    emit chatChanged();
    disconnect(chat, nullptr, this, nullptr);
    chat->close();
    chat->deleteLater();
}

void Browser::end()
{
    endChat();
    endPages();
}

void Browser::endPages()
{
    hasEnded_ = true;
    show(nullptr);
    const QList<BrowserTab *> tabs = this->tabs();
    tabs_.show({});
    for (BrowserTab *tab : tabs)
        tab->endPage();
    qDeleteAll(tabs);
    delete store_;
    bookmarks_.finish();
    history_.finish();
}

QObject *Browser::keep(QObject *store)
{
    QQmlEngine::setObjectOwnership(store, QQmlEngine::CppOwnership);
    store_ = store;
    return store;
}
