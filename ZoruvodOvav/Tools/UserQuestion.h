#pragma once

#include "Tools/Hooks.h"
#include "Tools/ToolOutput.h"

// What a tool puts to the user in the middle of a call.
struct UserQuestion {
    ApprovalRequest request; // without the agent that asks
    QString tool; // its label
    QString input; // what its call is about, in one line
    std::optional<HookCall> call{}; // for hooks that only certain calls concern
    std::function<bool()> isSettled{}; // whether an answer to an earlier question allows it already
    std::function<void(const ApprovalAnswer &)> keep{}; // called before the next question's turn

    // Runs the hooks for questions, waits for the questions before this one and for the answer, and reports how long that took. Ends with
    // `Cancelled` when the work was stopped meanwhile: that isn't the user's no.
    ApprovalAnswer ask(const ToolContext &context) const;

    // What a call that was refused ends with: `byUser`, unless the Chief of Staff refused it for the user, and said why.
    static ToolOutput refusal(const ApprovalAnswer &answer, const ToolOutput &byUser);
};
