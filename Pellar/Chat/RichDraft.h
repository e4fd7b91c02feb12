#pragma once

#include "Chat/StyledText.h"

// The few marks of Markdown that a person's own messages are written with.
namespace RichDraft {

StyledText rich(const QString &markdown);

// How long the mark of a list's item is that a line begins with, "• " or "12. "; 0 for any other line.
qsizetype marker(const QString &line);

}
