#pragma once

#include <QTimer>

// Lets the text cursor stop blinking while nobody does anything: with each blink the whole window is drawn anew.
class RestingCursor : public QObject {
public:
    RestingCursor();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    const int usual_; // how long a blink takes
    QTimer away_;
};
