#pragma once

#include "Browser/BrowserTab.h"
#include "Tools/BrowserHost.h"

#include <QPointer>

// The way for agents into the browser beside their chat: they read and work the tabs that the user sees, as the user. May be used from any
// thread, and for longer than the browser.
class BrowserBridge : public BrowserHost, public std::enable_shared_from_this<BrowserBridge> {
public:
    explicit BrowserBridge(Browser &browser) : browser_(&browser) { }

    BrowserAnswer carryOut(const BrowserRequest &request) override;
    QString site(const BrowserRequest::Tab &tab) override;

private:
    friend class Browser;
    friend struct BridgeWork;
    // All of these on the main thread.
    Browser &browser() const;
    QString name(const BrowserTab *tab);
    // The one that is shown, when there is no name. What changes something isn't done in a tab that the user has turned to meanwhile.
    BrowserTab *tab(const BrowserRequest::Tab &name, bool isOnlySeen = false);
    QList<BrowserTabInfo> tabs(bool isWhole); // else without what the user's own pages are called

    BrowserAnswer answer(const QString &note, const BrowserTab *tab, const std::optional<BrowserPage> &page, bool isPersonal);

    QPointer<Browser> browser_;
    QHash<QUuid, QString> names_; // by the ID of the tab
    QHash<QUuid, qint64> numbered_; // the last number that an element got there: what is told of one page never means a thing on the next
    QUuid known_; // the tab that the agent takes for the one that is shown
    int made_ = 0; // names: none is used again
};
