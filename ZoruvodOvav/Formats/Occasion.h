#pragma once

#include "Platform/Wait.h"

#include <QString>

namespace Git {

// What the work that makes a snapshot belongs to, beside its author, such as the run of a routine. It stands at the end of the message.
extern const Bound<QString> occasion;

}
