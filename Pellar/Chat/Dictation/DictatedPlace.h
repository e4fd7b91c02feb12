#pragma once

#include <QQuickItem>
#include <QTextCursor>

// Where in a TextEdit the words of a dictation go: at the end, each guess in the place of the last one. Whatever the user does there
// meanwhile stays, and so does the caret.
class DictatedPlace : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    // The next dictation begins.
    Q_INVOKABLE void begin();
    Q_INVOKABLE void put(QQuickItem *area, const QString &words);

private:
    QString written_; // at the end, by the last guess
    qsizetype done_ = 0; // words that the user has changed since: they aren't written again
    QPointer<QTextDocument> document_;
    int revision_ = -1; // of the document, after the last guess
};
