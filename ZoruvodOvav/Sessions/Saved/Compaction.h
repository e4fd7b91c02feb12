#pragma once

#include "Providers/Provider.h"

// How a chat that has outgrown its model's context window is folded: its older part gives way to a summary.
namespace Compaction {

// Where a turn began, and so a point up to which the chat may be folded.
struct Mark {
    qint64 history = 0; // the messages in the model's history before the turn
    qint64 said = 0; // the entries of the transcript before it
    qint64 tokens = 0; // the context's size before it
    bool operator==(const Mark &) const = default;
};

// A summary and this answer to it take the place of what they cover.
inline constexpr auto summaryHeading = "[A summary of our conversation so far. It replaced the earlier messages to make room.]";
inline constexpr auto skillsHeading = "[Skills in use, kept from before the summary:]";
inline constexpr auto summaryReply = "Got it. I'll carry on from this summary.";

// The summary that an entry of a transcript holds, if it is one.
std::optional<QString> summaryIn(const TranscriptEntry &entry);

// The oldest mark behind which the chat holds no more than `keep` tokens, else the latest one. `tokens` is the context's size now.
std::optional<Mark> foldPoint(const QList<Mark> &marks, qint64 tokens, qint64 keep);

// The marks that stay after a fold, counted anew from the summary, which has `summary` tokens.
QList<Mark> marks(const QList<Mark> &marks, const Mark &foldPoint, qint64 summary);

}
