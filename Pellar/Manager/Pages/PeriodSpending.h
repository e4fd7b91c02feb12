#pragma once

#include "Manager/Pages/ManagerPeriod.h"
#include "Records/UsageRecord.h"

// What was paid for in one period, added up. There may be very many calls, and all of them are looked at: never on the main thread.
struct PeriodSpending {
    qint64 requests = 0;
    double cost = 0; // dollars
    qint64 unpriced = 0; // requests to models whose price isn't known: they aren't in the sums
    QMap<QString, double> agents{}, projects{}; // by handle, an empty one for calls outside of them; those that cost nothing aren't there
    QMap<QDate, double> days{}; // of the user's own time

    using ByPeriod = QMap<ManagerPeriod, PeriodSpending>;
    static ByPeriod of(const QList<UsageEntry> &entries, const QDateTime &now);
    bool operator==(const PeriodSpending &) const = default;
};
