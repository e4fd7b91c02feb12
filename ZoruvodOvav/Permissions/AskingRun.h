#pragma once

#include "Records/Routine.h"
#include "Records/Workspace.h"

// The run of a routine that has something to ask, which no chat shows.
struct AskingRun {
    Q_GADGET
    FIELD(Routine, routine)
    FIELD(Workspace, workspace)
    FIELD(QString, why) // it isn't decided without the user
public:
    bool operator==(const AskingRun &) const = default;
};
