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

    // Lets all come at once, as when somebody else answers for the user: one that is left to them mustn't hold up the others.
    void openFor(bool all)
    {
        if (isOpen_.exchange(all) != all)
            gate_.widen(all ? many : -many);
    }

private:
    static constexpr int many = 1'000'000;

    const std::shared_ptr<QuestionTurns> all_;
    StoppableGate gate_;
    std::atomic<bool> hasAsked_ = false, isOpen_ = false;
};
