#pragma once

#include "Manager/Pages/PeriodSpending.h"
#include "Providers/ToolStep.h"
#include "Records/ProjectTask.h"
#include "Shared/Chats/ActiveChats.h"

// What a workspace's files say about its work, beside the records that its rosters have.
struct ManagerRead {
    static constexpr qsizetype mostSteps = 2000;

    QMap<QString, TaskList> tasks{}; // by the project's handle
    QList<ActiveChat> chats{}; // of the past week, the latest first
    QSet<QString> inTurn{}; // the IDs of those in which somebody works, also where no window shows it, as in a routine's run
    PeriodSpending::ByPeriod spending{};
    QList<ToolStep> steps{}; // the latest, the newest first; without the session when its chat is gone
    QDateTime stepBefore{}; // when the one before these was; invalid when there are no others

    // Of the current workspace. What can't be read is left out.
    static ManagerRead read(const QDateTime &now);
};
