#pragma once

#include "Records/Agent.h"

// What becomes of an agent's chats, and of its work in those of others, when it is removed.
namespace AgentsChats {

// Removes the agent's threads, but for those in projects, and what it remembers of group chats and of tasks that aren't done. These
// tasks belong to nobody then, and its routines are paused: the next one of its handle goes on with none of it. Gives the IDs of the
// threads.
QStringList remove(const Agent &agent);

}
