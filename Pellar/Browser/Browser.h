#pragma once

#include "Browser/BrowserTab.h"
#include "Browser/Lists/BookmarkShelf.h"
#include "Browser/Lists/BrowserHistory.h"
#include "Chat/Conversation.h"
#include "Platform/Settable.h"
#include "Shared/Chats/ActiveChats.h"

#include <QPointer>

class BrowserBridge;

// A tab in its row.
struct OpenTab {
    Q_GADGET
    FIELD(BrowserTab *, tab)
public:
    bool operator==(const OpenTab &) const = default;
};

// The browser of one workspace: its tabs, its bookmarks, where the user has been, and the chat beside the page. There is always a tab. The
// chat ends with the browser.
class Browser : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(QAbstractItemModel *tabs READ rows CONSTANT) // of OpenTab
    Q_PROPERTY(BookmarkShelf *bookmarks READ bookmarks CONSTANT)
    Q_PROPERTY(BrowserHistory *history READ history CONSTANT)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats CONSTANT)
    Q_PROPERTY(QString storage READ storage CONSTANT) // the name of the store in which its pages keep what they keep
    Q_PROPERTY(Conversation *chat READ chat NOTIFY chatChanged) // null until one has begun
    Q_PROPERTY(BrowserTab *tab READ tab NOTIFY tabChanged) // the one that is shown
    SETTABLE(bool, isChatting, true) // the chat is in sight

public:
    explicit Browser(const Workspace &workspace);
    ~Browser() override;

    Rows<OpenTab, &OpenTab::tab> *rows() { return &tabs_; }
    QList<BrowserTab *> tabs() const;
    BookmarkShelf *bookmarks() { return &bookmarks_; }
    BrowserHistory *history() { return &history_; }
    ActiveChats *activeChats() { return activeChats_.get(); }
    QString storage() const { return storage_; }
    BrowserTab *tab() const { return tab_; }
    Q_SIGNAL void tabChanged();
    Conversation *chat() const { return chat_.get(); }
    Q_SIGNAL void chatChanged();

    // The new tab is shown. An empty address makes an empty tab.
    Q_INVOKABLE BrowserTab *open(const QUrl &url = {});
    // For a window that a page opens: next to its own tab.
    BrowserTab *adopt(const BrowserTab &opener);
    Q_INVOKABLE void close(BrowserTab *tab);
    Q_SIGNAL void left(); // the user closes the tab that was shown
    Q_INVOKABLE void show(BrowserTab *tab);
    // What was typed as an address, in the tab that is shown.
    Q_INVOKABLE void go(const QString &text);
    Q_INVOKABLE void goTo(const QUrl &url);
    void note(const BrowserTab &tab) { history_.note(tab.title(), tab.url()); }

    // The chat goes on when there is one, unless it is to begin afresh.
    Q_INVOKABLE void beginChat(bool isAfresh);
    // The way for its agents into this browser.
    const std::shared_ptr<BrowserBridge> &bridge() const { return bridge_; }

    // Takes that store over from the view that has made it.
    Q_INVOKABLE QObject *keep(QObject *store);

    // Ends the pages, and then their store, which writes what it has. No page comes afterwards.
    void endPages();
    void end(); // and the chat

private:
    BrowserTab *insert(qsizetype at);
    void endChat();

    const Workspace workspace_;
    BookmarkShelf bookmarks_;
    BrowserHistory history_;
    const std::shared_ptr<ActiveChats> activeChats_;
    const QString storage_;
    QPointer<QObject> store_;
    Rows<OpenTab, &OpenTab::tab> tabs_;
    BrowserTab *tab_ = nullptr;
    std::unique_ptr<Conversation> chat_;
    std::shared_ptr<BrowserBridge> bridge_;
    bool hasEnded_ = false;
};
