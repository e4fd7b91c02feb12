#pragma once

#include "Kit/Surfaces/WindowWatcher.h"

// Lies over a page and lets everything through to it. It tells what the page can't be asked while it is busy: that a person is at work
// there.
class PageTouch : public WindowWatcher {
    Q_OBJECT
    QML_ELEMENT

public:
    Q_SIGNAL void touched(); // a key or a mouse button was pressed in the page
    Q_INVOKABLE bool isWriting() const; // the keyboard is in one of its fields

private:
    bool eventFilter(QObject *window, QEvent *event) override;
};
