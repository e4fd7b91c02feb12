#pragma once

#include "Creations/Services.h"

namespace Creations {

// Opens what was made, as its blueprint says: starts its program or shows its files to browsers, and opens their page in the user's
// browser; or runs the command that opens it, and then there is no service.
std::optional<Service> open(const Creation &creation, bool onNetwork);

}
