#pragma once

#include "Tools/Connector.h"

// The events in the user's calendars.
namespace CalendarConnector {

Connector connector();

// The event that a call would change or delete, for a person. Fails when there is none.
QString meant(const Json &arguments);

}
