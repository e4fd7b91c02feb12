#include "Window/ChiefChat.h"

#include "AIs/ChosenModel.h"

ChiefChat::ChiefChat()
{
    roster_.ensureChief(ChosenModel::current(), [this](const std::optional<Agent> &chief) {
        if (!chief) {
            set_failure("The Chief of Staff's record can't be read or made. Look into the workspace's folder.");
            return;
        }
        chat_ = std::make_unique<Conversation>(AgentsMainChat{*chief});
        emit chatChanged();
    });
}
