#pragma once

#include "Chat/ChatKind.h"

// With whom new work in the current workspace begins: the Chief of Staff, or the chosen model where there is none.
ChatKind newWork();
// Where the files of such a chat lie, in the current workspace.
QString filesFolder(const ChatKind &newWork);
