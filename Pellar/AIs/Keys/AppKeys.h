#pragma once

#include "Records/Keys.h"

// Where the user's keys for the providers are kept: the one choice for the whole program, its chats and routines included.
namespace AppKeys {

std::shared_ptr<KeyStore> store();

}
