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
    friend struct BridgeWork;
    // All of these on the main thread.
    Browser &browser() const;
    QString name(const BrowserTab *tab);
    BrowserTab *tab(const BrowserRequest::Tab &name);
    QList<BrowserTabInfo> tabs();

    QPointer<Browser> browser_;
    QHash<QUuid, QString> names_; // by the ID of the tab
    QUuid told_{};
    int made_ = 0; // names: none is used again
};
