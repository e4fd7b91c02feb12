#pragma once

#include "Chat/Transcript/ChatLine.h"

// How the entries of a transcript become the lines that are shown. A turn is one message of the user's, or what one agent answers.
namespace ChatTurns {

// Where the turns begin, the first one at 0.
QList<qsizetype> starts(const QList<ChatEntry> &entries, qsizetype from = 0);

// The lines of one turn. Its tool calls, and what was thought and said between them, make one activity.
QList<ChatLine> lines(const QList<ChatEntry> &turn, bool isRunning);

}
