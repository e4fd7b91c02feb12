#include "Sessions/Turns/Undertaking.h"

#include "Platform/Failure.h"

const Bound<std::shared_ptr<Undertaking>> Undertaking::around;

void Undertaking::countTurn()
{
    const auto *undertaking = around.get();
    const int turns = undertaking ? ++(*undertaking)->turns_ : 0;
    if (turns <= mostTurns)
        return;
    const QString limit = QString::number(mostTurns);
    if (turns == mostTurns + 1)
        (*undertaking)
            ->tell_({AgentEvent::Notice{"Your message reached its limit of " + limit +
                " turns of agents, so they come to an end with what they have; say “continue” to carry on."}});
    throw Failure("Agents have taken the " + limit +
        " turns that one message of the user may set going, so no more can follow. Answer with what you have, and say what's left.");
}
