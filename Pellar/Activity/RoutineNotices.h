#pragma once

#include "Records/Routine.h"
#include "Records/Workspace.h"

#include <functional>

// Tells the user what becomes of routines while no window shows them.
struct RoutineNotices {
    std::function<void(const QString &title, const QString &body)> show{}; // none before routines run

    void tell(const QString &title, const QString &body) const
    {
        if (show)
            show(title, body);
    }
    // `what` has happened to the routine: "failed", "is waiting on you".
    void tell(const Routine &routine, const Workspace &workspace, const QString &what, const QString &body) const
    {
        const bool isObvious = workspace.isDefault() && Workspaces::shown().isDefault(); // or its question would be looked for in vain
        tell("The routine " + routine.name + ' ' + what + (isObvious ? QString() : " (" + workspace.name + ')'), body);
    }
};
