#pragma once

#include "Records/Keys.h"
#include "Records/Workspace.h"

// Where the user's keys for the providers are kept: the one choice for the whole program, its chats and routines included.
namespace AppKeys {

std::shared_ptr<KeyStore> store();

// The secrets of a workspace's MCP servers. Another one may have a server of the same name.
Keys ofServers(const Workspace &workspace);

}
