#pragma once

#include <QString>

// What the Chief of Staff answers for the user to what an agent asks.
struct RoutineJudgement {
    enum class Verdict { Approve, Refuse, AskUser };

    Verdict verdict = Verdict::AskUser;
    QString reason{}; // empty when it approves

    // From the one line that a model answers with: "REFUSE: it isn't what was asked for."
    static RoutineJudgement read(const QString &answer);
    bool operator==(const RoutineJudgement &) const = default;
};
