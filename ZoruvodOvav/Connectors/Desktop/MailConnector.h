#pragma once

#include "Tools/Connector.h"

// The user's email, in all accounts that they have set up on the desktop.
namespace MailConnector {

Connector connector();

// The messages that a call would move, for a person.
QString meant(const Json &arguments);

// Whose address a new letter would go from, for a person.
QString sender(const Json &arguments);

}
