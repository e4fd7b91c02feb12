#pragma once

#include "Records/Agent.h"
#include "Sessions/Turns/TurnResult.h"

#include <functional>

// Runs a turn of the agent's in a chat that isn't its own. It ends when the agent is removed, and fails.
TurnResult turnAsGuest(const Agent &agent, const std::function<TurnResult()> &work);
