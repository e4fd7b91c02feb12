#pragma once

#include "Platform/Gate.h"
#include "Tools/AgentEvent.h"

// All that one message of the user sets going. Agents hand work on to others, who may do the same: nobody sees how far that goes while it
// costs money, so there is an end to it.
class Undertaking {
public:
    static constexpr int mostTurns = 100; // of agents, however deep inside each other
    static constexpr int mostRequests = 8; // to models, open at once

    explicit Undertaking(const OnEvent &tell) : tell_(tell) { }

    // Runs a chat's turn as a part of what is under way around it. Else it begins an undertaking, and `tell` hears when that is at its
    // limit.
    template <class Work>
    static auto within(const OnEvent &tell, Work &&work)
    {
        return around.get() ? work() : around.with(std::make_shared<Undertaking>(tell), work);
    }

    // An agent's turn begins. It fails when there were too many.
    static void countTurn();

    // Runs a request when few enough others are open. Whoever waits for other agents has none open, so nobody waits for ever.
    template <class Request>
    static auto request(Request &&request)
    {
        const auto *undertaking = around.get();
        return undertaking ? (*undertaking)->requests_.run(request) : request();
    }

private:
    static const Bound<std::shared_ptr<Undertaking>> around;

    const OnEvent tell_;
    StoppableGate requests_{mostRequests};
    std::atomic<int> turns_ = 0;
};
