#pragma once

#include "Shared/Lists/Roster.h"
#include "Staff/ChatTabs.h"

#include <map>

// The chats that one window has open in a workspace, in tabs for each partner: an agent, a team or a project. At most one partner is
// chosen there. The chats end with it.
class PartnerTabs : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(ChatTabs *tabs READ tabs NOTIFY tabsChanged) // of the chosen partner, else null

public:
    const Workspace &workspace() const { return workspace_; }
    ChatTabs *tabs() const { return tabs_; }
    Q_SIGNAL void tabsChanged();
    Q_INVOKABLE virtual void chooseNobody() = 0;

    // Chooses the partner of a chat, and brings the chat to the front. False when it isn't open here.
    bool reveal(Conversation *chat);
    bool holdsSession(const QString &session) const;

    // The window leaves the workspace: only chats that work or ask stay open. False when there are none.
    bool rest();

protected:
    explicit PartnerTabs(const Workspace &workspace) : workspace_(workspace) { }

    ChatTabs *tabsOf(const QString &partner);
    // The chosen partner's by now. Whoever sets them tells of it, when all else is set as well: whether they are others.
    [[nodiscard]] bool setTabs(ChatTabs *tabs) { return std::exchange(tabs_, tabs) != tabs; }

    void noteChoice() { ++choices_; }
    // Calls `turn` when the partner is known: at once, or after the roster was read anew. Else, or when the user has chosen another one
    // meanwhile, `otherwise` is called, even after this has gone.
    void whenKnown(
        const QString &partner, Roster &roster, const std::function<void()> &turn, const std::function<void()> &otherwise = [] {});

    // How a partner is called here is up to whoever holds the records.
    virtual bool isKnown(const QString &partner) const = 0;
    virtual void turnTo(const QString &partner) = 0; // one that is known
    virtual void settle() = 0; // follows the record of the chosen one, and opens its main chat
    virtual void findChats() = 0; // the saved ones of the chosen partner, which its profile lists
    virtual void openBrokenOut(const QString &partner, const BrokenOut &thread) = 0; // of its main chat
    virtual void noteUse(const QString &, const QDateTime &) { } // the user said something to the partner

private:
    const Workspace workspace_;
    std::map<QString, std::unique_ptr<ChatTabs>> open_;
    ChatTabs *tabs_ = nullptr;
    int choices_ = 0; // how often one was chosen
};
