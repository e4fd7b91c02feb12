#pragma once

#include "Chat/Conversation.h"
#include "Staff/AgentRoster.h"

// The Chief of Staff's main chat. There is none until the Chief of Staff was found or made.
class ChiefChat : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Conversation *chat READ chat NOTIFY chatChanged)
    OBSERVED(QString, failure)

public:
    ChiefChat();

    Conversation *chat() const { return chat_.get(); }
    Q_SIGNAL void chatChanged();

private:
    AgentRoster roster_{Workspaces::current()};
    std::unique_ptr<Conversation> chat_;
};
