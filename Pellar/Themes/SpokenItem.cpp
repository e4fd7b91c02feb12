/*
 * Answers a reader's questions about a Qt Quick item from the item's present state, and keeps
 * nothing itself. Derived interfaces add the role and build their state on standing(). The offer
 * to take focus depends in turn on that state.
 */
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
    const QRectF place = item()->mapRectToScene({{}, item()->size()});
    // Only the corner is mapped to the screen; the size stays as it is in the scene.
    return window() ? QRect(window()->mapToGlobal(place.topLeft().toPoint()), place.size().toSize()) : QRect();
}

QWindow *SpokenItem::window() const
{
    return item()->window();
}

QAccessibleInterface *SpokenItem::parent() const
{
    // Items without an interface are passed over, so the parent is the nearest one that a reader
    // can meet, and the window if there is none.
    for (QQuickItem *around = item()->parentItem(); around; around = around->parentItem())
        if (QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(around))
            return spoken;
    return QAccessible::queryAccessibleInterface(window());
}

void *SpokenItem::interface_cast(QAccessible::InterfaceType type)
{
    // state() is the derived class's, so what it says of focus decides whether the action is
    // offered.
    return type == QAccessible::ActionInterface && state().focusable ? static_cast<QAccessibleActionInterface *>(this) : nullptr;
}

void SpokenItem::doAction(const QString &action)
{
    // Checked again here, since the item may have been disabled after the action was offered.
    if (action == setFocusAction() && item()->isEnabled())
        item()->forceActiveFocus(Qt::TabFocusReason);
}

QAccessible::State SpokenItem::standing() const
{
    QAccessible::State state;
    state.invisible = !item()->isVisible() || !window() || !window()->isVisible();
    // An item that is only partly inside the window still counts as on screen.
    state.offscreen = window() && !item()->mapRectToScene({{}, item()->size()}).intersects(QRectF({}, window()->size()));
    state.disabled = !item()->isEnabled();
    state.focusable = item()->isEnabled() && item()->activeFocusOnTab();
    state.focused = item()->hasActiveFocus();
    return state;
}
