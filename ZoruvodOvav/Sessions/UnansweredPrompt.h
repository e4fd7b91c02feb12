#pragma once

#include <QString>

// What the user wrote lies on the disk until the chat itself holds it, or the user has sent it again. When the program is killed before
// that, the next one gives the words back.
class UnansweredPrompt {
public:
    // `chat` is the path of its file, or another text that the next program knows it by. For an empty one nothing is kept.
    UnansweredPrompt(const QString &chat, const QString &text);
    ~UnansweredPrompt();
    Q_DISABLE_COPY_MOVE(UnansweredPrompt)

    // What an earlier program has left for a chat; mostly nothing. It is given once.
    static QString take(const QString &chat);

private:
    QString file_;
};
