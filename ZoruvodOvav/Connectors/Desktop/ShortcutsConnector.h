#pragma once

#include "Tools/Connector.h"

// The user's shortcuts: the programs in their Shortcuts folder.
namespace ShortcutsConnector {

Connector connector();

}
