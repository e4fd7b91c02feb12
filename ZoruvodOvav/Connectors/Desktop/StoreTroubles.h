#pragma once

#include "Connectors/Desktop/CalendarStore.h"
#include "Tools/Connector.h"

// What stands below a list from the store: what couldn't be read for it, and why. Empty when it is whole.
inline QString troublesBelow(const CalendarStore &store)
{
    QString troubles;
    for (const QString &trouble : store.troubles())
        troubles += "\n(" + trouble + ')';
    return troubles;
}

// The answer where nothing was found.
inline ConnectorResult noneOf(const QString &things, const QString &troubles)
{
    return troubles.isEmpty() ? ConnectorResult{.text = "No " + things + '.', .summary = "No " + things}
                              : ConnectorResult{.text = "No " + things + " are known." + troubles, .summary = "No " + things + " known"};
}
