#pragma once

#include "Sessions/Session.h"

#include <functional>

// What becomes of an agent's chats, and of its work in those of others, when it is removed.
namespace AgentsChats {

// Runs a turn of the agent's in a chat that isn't its own. It ends when the agent is removed, and fails.
TurnResult turn(const Agent &agent, const std::function<TurnResult()> &work);

// Removes the agent's threads, but for those in projects, and what it remembers of group chats and of tasks that aren't done. These
// tasks belong to nobody then, and its routines are paused: the next one of its handle goes on with none of it. Gives the IDs of the
// threads.
QStringList remove(const Agent &agent);

}
