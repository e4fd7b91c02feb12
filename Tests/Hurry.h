#pragma once

#include <QGuiApplication>
#include <QStyleHints>

// Whether a press may still be meant for what stood there before. After each test the desktop's own interval holds again.
inline void hurry(bool isHurried)
{
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(isHurried ? 60000 : 0);
}
