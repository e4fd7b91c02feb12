#pragma once

#include <QQuickItem>
#include <QTextCursor>
#include <optional>

// Where in a TextEdit the words of a dictation go: each sentence at the end, and each guess at it in the place of the last one. Whatever
// the user does there meanwhile stays, and so does the caret.
class DictatedPlace : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    // The next dictation begins.
    Q_INVOKABLE void begin(QQuickItem *area);
    // All words of it so far. They are settled when the last sentence is no guess any more.
    Q_INVOKABLE void put(QQuickItem *area, const QString &words, bool isSettled);

private:
    std::optional<int> placeIn(QTextDocument *document) const;
    void write(const QString &next, int start, QTextDocument *document);

    QString written_; // by the last guess
    QTextCursor start_; // of that, whatever the user types in front of it or behind it
    bool isSettled_ = false;
    int typing_ = -1; // the caret, when the sentence came in the midst of a word of the user's: that goes on in front of it
    qsizetype done_ = 0; // words that aren't written again: they are settled, or the user has changed them
    QPointer<QTextDocument> document_;
    int revision_ = -1; // of the document, after the last guess
};
