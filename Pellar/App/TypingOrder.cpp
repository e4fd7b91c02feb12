#include "App/TypingOrder.h"

#include <QEvent>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <qpa/qwindowsysteminterface.h>

TypingOrder::TypingOrder()
{
    qApp->installEventFilter(this);
}

bool TypingOrder::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::InputMethod || object != qGuiApp->focusObject())
        return false;
    // Nothing waits any more once the first letter of a word was shown. What ends the word may be at work itself, such as a click on “Send”.
    const bool wasComposing = std::exchange(isComposing_, !static_cast<QInputMethodEvent *>(event)->preeditString().isEmpty());
    if (wasComposing || isCatchingUp_)
        return false;
    const QScopedValueRollback catchingUp(isCatchingUp_, true);
    QWindowSystemInterface::sendWindowSystemEvents(QEventLoop::AllEvents);
    QObject *const now = qGuiApp->focusObject(); // a Tab key may have been among them
    if (now == object)
        return false;
    if (now)
        QCoreApplication::sendEvent(now, event);
    return true;
}
