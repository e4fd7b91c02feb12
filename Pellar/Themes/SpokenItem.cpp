#include "Themes/SpokenItem.h"

#include <QQuickWindow>

QString SpokenItem::text(QAccessible::Text kind) const
{
    if (kind != QAccessible::Name && kind != QAccessible::Description)
        return {};
    // While a screen reader listens, the toolkit gives a new switch an empty object for these beside the view's own.
    for (const QObject *child : item()->children())
        if (child->inherits("QQuickAccessibleAttached"))
            if (const QString said = child->property(kind == QAccessible::Name ? "name" : "description").toString(); !said.isEmpty())
                return said;
    return {};
}

QRect SpokenItem::rect() const
{
    const QRectF place = item()->mapRectToScene(item()->boundingRect());
    return window() ? QRect(window()->mapToGlobal(place.topLeft().toPoint()), place.size().toSize()) : QRect();
}

QWindow *SpokenItem::window() const
{
    return item()->window();
}

QAccessibleInterface *SpokenItem::parent() const
{
    for (QQuickItem *around = item()->parentItem(); around; around = around->parentItem())
        if (QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(around))
            return spoken;
    return QAccessible::queryAccessibleInterface(window());
}

QAccessible::State SpokenItem::sight() const
{
    QAccessible::State state;
    state.invisible = !item()->isVisible() || !window() || !window()->isVisible();
    state.offscreen = window() && !item()->mapRectToScene(item()->boundingRect()).intersects(QRectF({}, window()->size()));
    return state;
}
