#pragma once

#include "Tools/ToolContext.h"

// What tools share that make and keep pictures.
namespace ImageTools {

// Where pictures may be read and kept: the session's folder and that of its creations.
QStringList folders(const ToolContext &context);

}
