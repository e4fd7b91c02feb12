#pragma once

#include "Chat/Transcript/ChatLine.h"

// How the entries of a transcript become the lines that are shown. A turn is one message of the user's, or what one agent answers.
namespace ChatTurns {

// What the steps of the whole chat made and named.
struct Files {
    MadeFiles::ByEntry made{};
    QMap<int, MadeFile> named{};
    QString folder{}; // in which the chat works
    bool operator==(const Files &) const = default;
};

// Where the turns begin, the first one at 0.
QList<qsizetype> starts(const QList<LiveItem> &entries, qsizetype from = 0);

// The handles of the creations that the entries begin or go on with, each once.
QStringList creations(const QList<LiveItem> &entries);

// The lines of one turn. Its tool calls, and what was thought and said between them, make one activity. `creations` are those that are
// shown with this turn. While it waits for the user's word, what was said last stands at its end: the question may be about that.
QList<ChatLine> lines(
    const QList<LiveItem> &turn, bool isRunning, const Files &files = {}, const QStringList &creations = {}, bool isAsking = false);

}
