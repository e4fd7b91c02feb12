#include "Themes/SpokenButton.h"

#include <QAccessibleObject>
#include <QQuickItem>
#include <QQuickWindow>

class SpokenButtonInterface : public QAccessibleObject, public QAccessibleActionInterface {
public:
    using QAccessibleObject::QAccessibleObject;

    QAccessible::Role role() const override { return QAccessible::Role(button()->property("spokenRole").toInt()); }

    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.disabled = !button()->isEnabled();
        state.invisible = !button()->isVisible() || !window() || !window()->isVisible();
        state.focusable = button()->isEnabled() && button()->activeFocusOnTab();
        state.focused = button()->hasActiveFocus();
        state.pressed = button()->property("down").toBool();
        const bool isOn = button()->property("isChosen").toBool() || button()->property("checked").toBool();
        state.checkable = role() == QAccessible::CheckBox || role() == QAccessible::RadioButton || button()->property("checkable").toBool();
        state.checked = state.checkable && isOn;
        state.selectable = role() == QAccessible::PageTab || role() == QAccessible::ListItem;
        state.selected = !state.checkable && isOn;
        return state;
    }

    QString text(QAccessible::Text kind) const override
    {
        if (kind != QAccessible::Name && kind != QAccessible::Description)
            return {};
        // While a screen reader listens, the toolkit gives a new switch an empty object for these beside the view's own.
        for (const QObject *child : button()->children())
            if (child->inherits("QQuickAccessibleAttached"))
                if (const QString said = child->property(kind == QAccessible::Name ? "name" : "description").toString(); !said.isEmpty())
                    return said;
        return {};
    }

    QRect rect() const override
    {
        const QRectF place = button()->mapRectToScene(button()->boundingRect());
        return window() ? QRect(window()->mapToGlobal(place.topLeft().toPoint()), place.size().toSize()) : QRect();
    }

    QWindow *window() const override { return button()->window(); }

    QAccessibleInterface *parent() const override
    {
        for (QQuickItem *item = button()->parentItem(); item; item = item->parentItem())
            if (QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(item))
                return spoken;
        return QAccessible::queryAccessibleInterface(window());
    }

    // Its words are its name already; what else can be used in it has a place of its own.
    int childCount() const override { return children(button()).size(); }
    QAccessibleInterface *child(int at) const override { return children(button()).value(at); }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        return children(button()).indexOf(const_cast<QAccessibleInterface *>(child));
    }

    void *interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface *>(this) : nullptr;
    }
    QStringList actionNames() const override { return {pressAction(), setFocusAction()}; }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }
    void doAction(const QString &action) override
    {
        if (!button()->isEnabled())
            return;
        if (action == setFocusAction()) {
            button()->forceActiveFocus(Qt::TabFocusReason);
        } else if (action == pressAction()) {
            if (button()->property("checkable").toBool()) {
                QMetaObject::invokeMethod(button(), "toggle");
                QMetaObject::invokeMethod(button(), "toggled");
            }
            QMetaObject::invokeMethod(button(), "clicked");
        }
    }

private:
    QQuickItem *button() const { return static_cast<QQuickItem *>(object()); }

    static QList<QAccessibleInterface *> children(const QQuickItem *item)
    {
        QList<QAccessibleInterface *> all;
        for (QQuickItem *child : item->childItems()) {
            QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(child);
            if (!spoken)
                all += children(child);
            else if (spoken->role() != QAccessible::StaticText)
                all += spoken;
        }
        return all;
    }
};

QAccessibleInterface *SpokenButton::make(const QString &className, QObject *object)
{
    return className == "QQuickAbstractButton" && object->property("spokenRole").isValid() ? new SpokenButtonInterface(object) : nullptr;
}
