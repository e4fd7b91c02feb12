#pragma once

#include <QObject>

// Keeps what is typed in its order. Letters that an input method composes, be it only “ά” of an accent and “α”, come to the text at once; the
// others wait until the program has time for them, and would come after it.
class TypingOrder : public QObject {
public:
    TypingOrder();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool isComposing_ = false; // a word that can still change is shown
    bool isCatchingUp_ = false;
};
