#pragma once

#include "Hub/CommsList.h"
#include "Shared/Chats/ActiveChats.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Staff/Personnel.h"

// What one window of the hub works with: the staff that it talks to, and the list to choose from.
class CommsHub : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(Personnel *personnel READ personnel CONSTANT)
    Q_PROPERTY(CommsList *list READ list CONSTANT)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats CONSTANT)

public:
    explicit CommsHub(const Workspace &workspace) :
        personnel_(workspace), list_(workspace), activeChats_(ofWorkspace<ActiveChats>(workspace))
    {
    }

    Personnel *personnel() { return &personnel_; }
    CommsList *list() { return &list_; }
    ActiveChats *activeChats() { return activeChats_.get(); }

    // Opens the main chat with an agent, or closes it when it is open.
    Q_INVOKABLE void toggle(const QString &agent)
    {
        const PersonnelChoice who{PersonnelChoice::Kind::Agent, agent};
        if (personnel_.chosen() == who)
            personnel_.chooseNobody();
        else
            personnel_.openMainChat(who);
    }

private:
    Personnel personnel_;
    CommsList list_;
    const std::shared_ptr<ActiveChats> activeChats_;
};
