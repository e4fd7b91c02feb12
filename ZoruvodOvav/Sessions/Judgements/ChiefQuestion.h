#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Providers/Model.h"
#include "Sessions/Judgements/RoutineJudgement.h"

#include <functional>

// What the Chief of Staff is asked when it decides something in the user's place.
struct ChiefQuestion {
    QString role{}; // what it does, and what it is shown
    QString approves{}; // when it says yes: "when it plainly serves …"
    QString refuses{};
    QString text{};

    // What an agent waits for, whole: nobody approves what isn't shown.
    static QString wanted(const ApprovalRequest &request);

    // The current workspace's Chief of Staff answers. Whatever goes wrong leaves it to the user, with the reason. Blocks, and ends with
    // `Cancelled` when the work is stopped. `apiKey` gives a model's key, and fails when there is none.
    RoutineJudgement put(const std::function<QString(const Model &)> &apiKey) const;

private:
    QString instructions() const;
};
