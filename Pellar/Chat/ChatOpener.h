#pragma once

#include "Chat/ChatKind.h"
#include "Records/Keys.h"
#include "Sessions/Live/LiveSession.h"
#include "Sessions/Live/LiveTeamChat.h"

// Who can speak in a chat with several agents.
struct ChatSpeakers {
    QMap<QString, Agent> agents{}; // by handle
    QMap<QString, Agent> guests{}; // everybody else in the workspace: an agent may bring something here that it doesn't belong to
    QString lead{}; // the handle of the one who answers where nobody is named, or empty

    // As the records have it now: reads files. Nobody in a chat of another kind.
    static ChatSpeakers in(const ChatKind &chat);
    const Agent *leader() const;
    bool operator==(const ChatSpeakers &) const = default;
};

// A chat that was opened, ready to be shown on the main thread.
struct OpenedChat {
    std::variant<LiveSession::Opened, LiveTeamChat::Opened> chat;
    bool lacksKey = false; // what was said can be read, but nothing answered
    ChatSpeakers speakers{};

    // `before` shows the same chat until now, if anybody does.
    std::shared_ptr<LiveChat> show(const LiveChat *before) const;
    QString teamChat() const; // its ID, in a chat with several agents
};

// Opens or starts what is behind a chat of any kind, in the current workspace. This takes time.
struct ChatOpener {
    Keys keys;
    std::function<ApprovalAnswer(const ApprovalRequest &)> ask;
    std::shared_ptr<QuestionTurns> questions;
    std::shared_ptr<BrowserHost> browser;
    std::optional<Model> model; // of a new chat; absent: the placeholder
    bool needsKey; // to answer; what was said can be read without one

    OpenedChat open(const ChatKind &kind) const;
};
