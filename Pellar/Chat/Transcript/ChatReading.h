#pragma once

#include "Sessions/Live/LiveItem.h"

// What is read from the words of a chat.
namespace ChatReading {

// As much of a message as the transcript draws. A window would stand still for a pasted log of 2 MB.
QString beginning(const QString &message);

// A message in its first sentence, and at most so many characters.
QString gist(const QString &text, bool isReply, int most);

// About so many characters of a text: up to the end of a sentence, or to a space and an ellipsis.
QString cut(const QString &text, int most);

// What was asked, and what was said last, in a plain line for those who haven't followed the chat.
QString gistOfAsked(const QString &prompt);
QString gistOfSaid(const QString &reply);

// The latest part of a chat, as a model reads it that is asked about it. `partner` speaks where no agent is named.
QString latestPart(const QList<LiveItem> &entries, const QString &partner);

// The latest sentence of a text that still grows, or the one before it when that has fewer than `least` characters.
std::optional<QString> latest(const QString &text, int least);

// What "/breakout …" is for; empty when it doesn't say, nothing for any other text.
std::optional<QString> breakOutTopic(const QString &text);

}
