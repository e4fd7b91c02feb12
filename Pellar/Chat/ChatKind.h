#pragma once

#include "Records/Project.h"
#include "Records/Team.h"
#include "Sessions/Saved/SessionStore.h"
#include "Shared/Chats/InboxPlace.h"

#include <variant>

// What a chat is made for. A new one has no session before the first message.
struct NewModelChat {
    std::optional<Model> model{}; // absent: the placeholder
    QString folder{}; // where its files go
    std::optional<SessionStore> store = SessionStore(); // absent: it isn't saved
};
struct NewAgentChat {
    Agent agent{};
    std::optional<Project> project{};
    QString title{};
    std::optional<Brief> brief{};
    std::optional<SessionStore> store = SessionStore();
};
struct AgentsMainChat {
    Agent agent{};
};
struct TeamsChat {
    Team team{};
    QString id{}; // "main" for the main chat; without one a new chat begins
};
struct ProjectsChat { // with everybody on the project
    Project project{};
    QString id{};
};
struct SavedChat {
    SessionInfo info{};
    SessionStore store = SessionStore();
};
using ChatKind = std::variant<NewModelChat, NewAgentChat, AgentsMainChat, TeamsChat, ProjectsChat, SavedChat>;

// What is shown while nothing was said yet.
struct ChatGreeting {
    Q_GADGET
    FIELD(QString, symbol)
    FIELD(QString, words)
public:
    bool operator==(const ChatGreeting &) const = default;
};

// All that differs between the kinds of chats, but for how they are opened.
struct ChatDescription {
    QString title{}; // empty until something is said by which it is named
    QString partner{}; // whom the user talks to
    QString partnerID{}; // the same in all chats of this kind with that partner
    QString agent{}; // the handle of the one agent that it is with, or empty
    QString project{}; // the handle of the project that it belongs to, or empty
    ChatGreeting greeting{};
    InboxPlace place{}; // nowhere while it has none yet
    bool carriesOn = false; // a main chat: it outlives its models, and threads are broken out of it
    bool isShared = false; // by several agents

    // `lead` is the name of the agent that answers in a chat with several.
    static ChatDescription of(const ChatKind &kind, const QString &lead = {});
};
