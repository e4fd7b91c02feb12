#include "App/RestingCursor.h"

#include <QEvent>
#include <QGuiApplication>
#include <QStyleHints>

using namespace std::chrono_literals;

RestingCursor::RestingCursor() : usual_(QGuiApplication::styleHints()->cursorFlashTime())
{
    away_.setSingleShot(true);
    away_.callOnTimeout([] { QGuiApplication::styleHints()->setCursorFlashTime(0); });
    qApp->installEventFilter(this);
}

bool RestingCursor::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::FocusIn:
        QGuiApplication::styleHints()->setCursorFlashTime(usual_);
        away_.start(10s);
        break;
    default:
        break;
    }
    return false;
}
