#pragma once

#include <QString>
#include <optional>

struct UsageEntry;

// The most that the user allows to be spent on each model that is paid by the piece, and what was spent so far: "spending.json".
namespace Spending {

// "about $0.04", "under a cent"
QString amount(double dollars);

// What was spent on the model.
double spent(const QString &key, const QString &file);

// Why this cost may not be spent on the model; nothing when it may. `underWay` is what was ordered and isn't counted yet.
std::optional<QString> refusal(double cost, const QString &key, const QString &file, double underWay = 0);

// Counts what a call has cost, and notes the call in the usage log beside the file. False when the disk takes neither now: it has to be
// done again.
bool add(const UsageEntry &call, const QString &file);

}
