#include "Kit/Surfaces/FingerDrag.h"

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
