#pragma once

#include "Tools/Connector.h"

// The events in the user's calendars.
namespace CalendarConnector {

Connector connector();

}
