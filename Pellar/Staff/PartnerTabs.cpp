#include "Staff/PartnerTabs.h"

ChatTabs *PartnerTabs::tabsOf(const QString &partner)
{
    std::unique_ptr<ChatTabs> &open = open_[partner];
    if (open)
        return open.get();
    open = std::make_unique<ChatTabs>(workspace_);
    ChatTabs *const tabs = open.get();
    connect(tabs, &ChatTabs::closed, this, [this] { findChats(); });
    connect(tabs, &ChatTabs::frontChanged, this, [this, tabs] {
        if (tabs == tabs_ && tabs->front().isEmpty())
            findChats();
    });
    connect(tabs, &ChatTabs::mainChatChanged, this, [this, tabs] {
        if (tabs == tabs_ && !tabs->mainChat()) // it was with another one of that name
            settle();
    });
    connect(tabs, &ChatTabs::brokenOut, this, [this, partner](const BrokenOut &thread) { openBrokenOut(partner, thread); });
    connect(tabs, &ChatTabs::used, this, [this, partner](const QDateTime &at) { noteUse(partner, at); });
    return tabs;
}

void PartnerTabs::whenKnown(
    const QString &partner, Roster &roster, const std::function<void()> &turn, const std::function<void()> &otherwise)
{
    if (isKnown(partner))
        return turn();
    roster.refresh([this, here = QPointer(this), partner, turn, otherwise, choices = choices_] {
        here &&choices == choices_ &&isKnown(partner) ? turn() : otherwise();
    });
}

bool PartnerTabs::reveal(Conversation *chat)
{
    for (const auto &[partner, tabs] : open_) {
        const QString id = tabs->idOf(chat);
        if (id.isEmpty() || !isKnown(partner))
            continue;
        turnTo(partner);
        tabs->show(id);
        return true;
    }
    return false;
}

bool PartnerTabs::holdsSession(const QString &session) const
{
    return std::ranges::any_of(open_, [&](const auto &open) { return !open.second->idOf(session).isEmpty(); });
}

bool PartnerTabs::rest()
{
    chooseNobody();
    for (const auto &[partner, tabs] : open_)
        tabs->closeIdle();
    return std::ranges::any_of(open_, [](const auto &open) { return !open.second->isEmpty(); });
}
