#include "Kit/Surfaces/FingerDrag.h"

#include <QQuickWindow>

void FingerDrag::itemChange(ItemChange change, const ItemChangeData &data)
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

// Sees each press before anything in the window does.
bool FingerDrag::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::TouchBegin)
        return false;
    const bool isTouch = event->type() == QEvent::TouchBegin;
    QQuickItem *area = parentItem();
    while (area && !area->inherits("QQuickFlickable"))
        area = area->parentItem();
    if (area) {
        area->setFiltersChildMouseEvents(isTouch);
        area->setAcceptedMouseButtons(isTouch ? Qt::LeftButton : Qt::NoButton);
    }
    return false;
}
