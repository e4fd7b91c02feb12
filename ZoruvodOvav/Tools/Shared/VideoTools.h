#pragma once

#include "Tools/ToolContext.h"
#include "Tools/ToolOutput.h"

// How models learn what is in films and sound, which they can neither watch nor hear. All of it blocks.
namespace VideoTools {

// The words that a listening model hears in a file of sound or film; nothing when none can be asked. In a creation they are kept beside the
// file, as "01.heard.txt" for "01.mp4", and the model is asked again only when the file has changed since.
std::optional<QString> heard(const QString &file, const ToolContext &context);

// So many stills of a film, and what is said in it. The text begins with `saying`.
ToolOutput shown(const QString &file, const ToolContext &context, const QString &saying, int stills);

}
