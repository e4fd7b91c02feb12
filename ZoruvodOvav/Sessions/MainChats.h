#pragma once

#include "Sessions/Session.h"

// Main chats that go on.
namespace MainChats {

// The agent's main chat, as it was left. `folder` is where it works when the agent has no folder of its own.
std::shared_ptr<Session> open(const Agent &agent, const std::function<QString(const Model &)> &apiKey, const CallerContext &context,
    const std::optional<QString> &folder = {});
// The same kept in another place: the agent's seat in a group chat.
std::shared_ptr<Session> open(const Agent &agent, const QString &place, const std::optional<TeamSeat> &seat,
    const std::function<QString(const Model &)> &apiKey, const CallerContext &context, const std::optional<QString> &folder = {});

}
