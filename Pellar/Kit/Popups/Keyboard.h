#pragma once

#include <QQuickItem>

// Where the keyboard is in a window.
namespace Keyboard {

// A control has it, and not only something around controls.
inline bool isHeld(const QQuickItem *focused)
{
    return focused && focused->activeFocusOnTab();
}

// In a menu or a question, which gives it back when it closes.
inline bool isInPopup(const QQuickItem *focused)
{
    while (focused && !focused->inherits("QQuickPopupItem"))
        focused = focused->parentItem();
    return focused;
}

}
