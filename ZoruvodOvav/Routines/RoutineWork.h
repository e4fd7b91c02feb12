#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Permissions/AskingRun.h"
#include "Sessions/Judgements/RoutineJudgement.h"

// One run of a routine: its agent works alone on the prompt, in a session of its own and for a limited time. What it has to ask is
// decided by the Chief of Staff, or else by the user.
struct RoutineWork {
    Routine routine{};
    Routines::Due due{};
    Workspace workspace{};

    // These may be called from any thread, several at once, and block.
    std::function<QString(const Model &)> apiKey{}; // fails when there is none
    std::function<ApprovalAnswer(const ApprovalRequest &, const AskingRun &)> askUser{}; // until its work is stopped
    std::function<RoutineJudgement(const ApprovalRequest &, const Routine &)> judge{}; // absent: the Chief of Staff
    std::optional<std::chrono::milliseconds> limit{}; // absent: the routine's

    // Blocks, and never fails: what goes wrong is in the record, which the caller adds to the routine's history. Nothing when the work was
    // stopped from outside, as with its workspace.
    std::optional<RoutineRun> run() const;

    // What the agent reads before the prompt.
    QString preface() const;
};
