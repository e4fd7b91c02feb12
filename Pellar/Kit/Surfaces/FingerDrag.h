#pragma once

#include "Kit/Surfaces/WindowWatcher.h"

// Leaves the dragging of a Flickable to fingers. With a mouse it scrolls by its wheel and its bar, and what lies on it gets the press:
//   ListView { FingerDrag { } }
class FingerDrag : public WindowWatcher {
    Q_OBJECT
    QML_ELEMENT

    bool eventFilter(QObject *window, QEvent *event) override;
};
