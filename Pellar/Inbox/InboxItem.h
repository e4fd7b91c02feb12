#pragma once

#include "Chat/Conversation.h"
#include "Shared/Chats/InboxCard.h"

#include <QPointer>

// A question that waits for the user, and where its answer goes.
struct InboxItem {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(PendingApproval, pending)
    FIELD(InboxCard, card)
    FIELD(bool, isDeciding) // the Chief of Staff judges it at this moment
    FIELD(QString, left) // why the Chief of Staff left it to the user, or empty
    Q_PROPERTY(bool isRoutines READ isRoutines)
public:
    QPointer<Approvals> from{};
    QPointer<Conversation> chat{}; // that shows it

    bool isRoutines() const { return pending.run.has_value(); } // else it is the chat's
    bool waits() const // nobody has answered it
    {
        return from && std::ranges::find(from->pending(), id, &PendingApproval::id) != from->pending().end();
    }
    bool operator==(const InboxItem &) const = default;
};
