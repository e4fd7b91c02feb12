#include "Browser/PageTouch.h"

#include <QInputMethodQueryEvent>
#include <QMouseEvent>

bool PageTouch::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::KeyPress ? parentItem()->hasActiveFocus()
            : event->type() == QEvent::MouseButtonPress
            ? isVisible() && isEnabled() && contains(mapFromScene(static_cast<QMouseEvent *>(event)->position()))
            : false)
        emit touched();
    return false;
}

bool PageTouch::isWriting() const
{
    if (!window() || !parentItem()->hasActiveFocus())
        return false;
    QInputMethodQueryEvent query(Qt::ImEnabled);
    QCoreApplication::sendEvent(window()->activeFocusItem(), &query);
    return query.value(Qt::ImEnabled).toBool();
}
