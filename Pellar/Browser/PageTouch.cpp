#include "Browser/PageTouch.h"

#include <QInputMethodQueryEvent>
#include <QMouseEvent>
#include <QQuickWindow>

void PageTouch::itemChange(ItemChange change, const ItemChangeData &data)
{
    if (change == ItemSceneChange) {
        if (window_)
            window_->removeEventFilter(this);
        window_ = data.window;
        if (window_)
            window_->installEventFilter(this);
    }
    QQuickItem::itemChange(change, data);
}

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
