#pragma once

#include "Connectors/Desktop/CalendarStore.h"
#include "Platform/JsonName.h"
#include "Tools/Connector.h"

// The user's reminders, which are the tasks in their task lists.
namespace RemindersConnector {

Connector connector();

// The reminder that a call would change or delete, for a person. Fails when there is none.
QString meant(const Json &arguments);

// Those that a call asks for, in the order in which they are shown.
QList<CalendarEntry> chosen(QList<CalendarEntry> reminders, const Json &fields);
QString described(const CalendarEntry &reminder, const QDateTime &now);

}
