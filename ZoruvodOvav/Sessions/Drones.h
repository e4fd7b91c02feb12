#pragma once

#include "Tools/ToolContext.h"

// Short-lived helpers that an agent sends to find things out on the web, or in the files of its folder. Each does one task and reports
// back; it changes nothing, and whatever would need the user's approval is refused.
namespace Drones {

struct Report {
    QString text;
    bool succeeded = false;
};

// One report for each task, in the order of the tasks. Fails when there is no model or key for drones; what goes wrong with a single
// drone is in its report. Blocks.
QList<Report> send(const QStringList &tasks, const ToolContext &context);

}
