#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Records/Routine.h"
#include "Records/Workspace.h"

// What a routine's run has to put to the user.
struct RoutineQuestion {
    Q_GADGET
    FIELD(Routine, routine)
    FIELD(Workspace, workspace)
    FIELD(ApprovalRequest, request)
    FIELD(QString, why) // it isn't decided without the user
public:
    bool operator==(const RoutineQuestion &) const = default;
};
