#pragma once

#include <QStringList>
#include <optional>

// What is read from the words of a chat.
namespace ChatReading {

// A message in its first sentence, and at most so many characters.
QString gist(const QString &text, bool isReply, int most);

// The latest sentence of a text that still grows, or the one before it when that has fewer than `least` characters.
std::optional<QString> latest(const QString &text, int least);

// A prompt can begin with lines that name the files that came with it.
struct Attached {
    QStringList files;
    QString words;
    bool operator==(const Attached &) const = default;
};
Attached attached(const QString &prompt);

// What "/breakout …" is for; empty when it doesn't say, nothing for any other text.
std::optional<QString> breakOutTopic(const QString &text);

}
