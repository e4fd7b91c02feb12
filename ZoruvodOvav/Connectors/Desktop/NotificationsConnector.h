#pragma once

#include "Tools/Connector.h"

// Shows the user a notification.
namespace NotificationsConnector {

Connector connector();

}
