#pragma once

#include "Tools/Connector.h"

// Finds the user's files, wherever they lie.
namespace SpotlightConnector {

Connector connector();

}
