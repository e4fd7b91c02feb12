#include "Window/ChiefChat.h"

#include "AIs/ChosenModel.h"
#include "Chat/ChatWindows.h"

ChiefChat::ChiefChat()
{
    roster_.ensureChief(ChosenModel::current(), [this](const std::optional<Agent> &chief) {
        if (!chief) {
            set_failure("The Chief of Staff's record can't be read or made. Look into the workspace's folder.");
            return;
        }
        chat_ = std::make_unique<Conversation>(AgentsMainChat{*chief});
        connect(chat_.get(), &Conversation::brokenOutChanged, this, [this, chief] {
            const BrokenOut thread = *chat_->brokenOut();
            Workspaces::within(chat_->workspace(), [&] { ChatWindows::shared().start(*chief, thread.title, thread.brief); });
        });
        emit chatChanged();
    });
}
