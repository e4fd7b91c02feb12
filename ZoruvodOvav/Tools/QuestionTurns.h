#pragma once

#include "Platform/Gate.h"

#include <atomic>
#include <memory>

// Lets one question at a time before the user, in the order in which they came: those of calls that run side by side, and those of all
// agents that work for the same chat. Stop ends the wait.
class QuestionTurns {
public:
    // `all` lets them through, when these are only some of a chat's questions.
    explicit QuestionTurns(std::shared_ptr<QuestionTurns> all = {}) : all_(std::move(all)) { }

    template <class Ask>
    std::invoke_result_t<Ask &> run(Ask &&ask)
    {
        hasAsked_ = true;
        return all_ ? all_->run(ask) : gate_.run(ask);
    }

    bool hasAsked() const { return hasAsked_; }

private:
    const std::shared_ptr<QuestionTurns> all_;
    StoppableGate gate_;
    std::atomic<bool> hasAsked_ = false;
};
