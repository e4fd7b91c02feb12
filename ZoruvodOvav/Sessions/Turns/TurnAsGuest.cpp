#include "Sessions/Turns/TurnAsGuest.h"

#include "Platform/Failure.h"
#include "Platform/RunningWork.h"
#include "Sessions/Saved/MainChat.h"

TurnResult turnAsGuest(const Agent &agent, const std::function<TurnResult()> &work)
{
    try {
        return RunningWork::run(MainChats::folder(agent), work);
    } catch (const Cancelled &) {
        throwIfCancelled();
        throw Failure('@' + agent.handle + " was removed while it worked on this.");
    }
}
