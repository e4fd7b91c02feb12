#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Providers/Model.h"
#include "Sessions/Judgements/ApprovalChat.h"
#include "Sessions/Judgements/RoutineJudgement.h"

#include <functional>

// The Chief of Staff answers, in a workspace that the user has handed over to it, what agents stop to ask in their chats.
namespace TakeOver {

// Some things only the user may allow.
bool mayJudge(const ApprovalRequest &request);

// Done in the chat's workspace. Whatever goes wrong leaves it to the user, with the reason. Blocks, and ends with `Cancelled` when the
// work is stopped. `apiKey` gives a model's key, and fails when there is none.
RoutineJudgement judge(const ApprovalRequest &request, const ApprovalChat &chat, const std::function<QString(const Model &)> &apiKey);

}
