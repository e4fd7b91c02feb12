#pragma once

#include "Tools/Connector.h"

// The user's notes, which are the memos in their memo lists.
namespace NotesConnector {

Connector connector();

}
