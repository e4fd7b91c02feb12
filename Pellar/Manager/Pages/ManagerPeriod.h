#pragma once

#include "Platform/Names.h"

#include <QDateTime>

// How far back a report looks.
enum class ManagerPeriod { Today, Week, Month, All };
template <>
inline constexpr auto namesOf<ManagerPeriod> = std::array{"today", "week", "month", "all"};

// When it begins; invalid for all time. Today begins at midnight, the others are as many days of 24 hours.
inline QDateTime beginning(ManagerPeriod period, const QDateTime &now)
{
    switch (period) {
    case ManagerPeriod::Today:
        return now.toLocalTime().date().startOfDay();
    case ManagerPeriod::Week:
        return now.addSecs(-7 * 86400);
    case ManagerPeriod::Month:
        return now.addSecs(-30 * 86400);
    case ManagerPeriod::All:
        break;
    }
    return {};
}
