/*
 * Describes buttons to screen readers through Qt's accessibility interfaces. SpokenButton::make()
 * answers for buttons that have a spokenRole property, with an interface that reads role, state
 * and place from the item's properties at each call. While accessibility is active it also gives
 * the button a ChoiceTeller, which sends an event when isChosen changes on the button with the
 * focus.
 */
#include "Themes/SpokenButton.h"

#include "Themes/SpokenItem.h"

#include <QMetaProperty>
#include <QQmlProperty>
#include <QQuickWindow>
#include <QTimer>

using namespace std::chrono_literals;

class SpokenButtonInterface : public SpokenItem {
public:
    using SpokenItem::SpokenItem;

    QAccessible::Role role() const override { return QAccessible::Role(item()->property("spokenRole").toInt()); }

    QAccessible::State state() const override
    {
        QAccessible::State state = standing();
        state.pressed = item()->property("down").toBool();
        // Either property counts as on. It is told as a tick where the button is checkable and as
        // a selection elsewhere, so not as both.
        const bool isOn = item()->property("isChosen").toBool() || item()->property("checked").toBool();
        state.checkable = role() == QAccessible::CheckBox || role() == QAccessible::RadioButton || item()->property("checkable").toBool();
        state.checked = state.checkable && isOn;
        state.selectable = role() == QAccessible::PageTab || role() == QAccessible::ListItem;
        state.selected = !state.checkable && isOn;
        return state;
    }

    // Readers say which one is chosen only of some kinds of controls, and learn of no place in a list.
    QString text(QAccessible::Text kind) const override
    {
        QString said = SpokenItem::text(kind);
        if (kind != QAccessible::Description)
            return said;
        // Words that the name already has would be heard twice.
        if (SpokenItem::text(QAccessible::Name).contains(said, Qt::CaseInsensitive))
            said.clear();
        const bool isUntold = role() == QAccessible::Button || role() == QAccessible::PageTab;
        QStringList parts{isUntold && state().selected ? "Selected" : "", item()->property("spokenPlace").toString(), said};
        // Without this, empty parts would leave stray full stops. A chosen button at place "2 of
        // 5" with no description says "Selected. 2 of 5".
        parts.removeAll("");
        return parts.join(". ");
    }

    // Its words are its name already; what else can be used in it has a place of its own.
    int childCount() const override { return children(item()).size(); }
    // An index outside the list gives null.
    QAccessibleInterface *child(int at) const override { return children(item()).value(at); }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        return children(item()).indexOf(const_cast<QAccessibleInterface *>(child));
    }

    void *interface_cast(QAccessible::InterfaceType type) override
    {
        // The caller takes the pointer for an action interface, and that part of the object may
        // lie at another address than its start.
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface *>(this) : nullptr;
    }
    QStringList actionNames() const override { return {pressAction(), setFocusAction()}; }
    void doAction(const QString &action) override
    {
        if (action != pressAction())
            return SpokenItem::doAction(action);
        // A reader can ask for a press of a disabled button too.
        if (!item()->isEnabled())
            return;
        if (item()->property("checkable").toBool()) {
            // Called from code, toggle() changes the state but doesn't emit toggled(), which Qt
            // keeps for the user's own action. So it is sent by hand, before clicked().
            QMetaObject::invokeMethod(item(), "toggle");
            QMetaObject::invokeMethod(item(), "toggled");
        }
        QMetaObject::invokeMethod(item(), "clicked");
    }

private:
    static QList<QAccessibleInterface *> children(const QQuickItem *item)
    {
        QList<QAccessibleInterface *> all;
        // Looks inside items that readers can't see, but stops at those they can, which answer for
        // their own children.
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

// Tells a reader that the button with the keyboard was chosen or ticked. Of all others it would only cost time.
class ChoiceTeller : public QObject {
    Q_OBJECT

public:
    // As a child of the button it dies with it, and tell() can take its parent for the button.
    explicit ChoiceTeller(QObject *button) : QObject(button)
    {
        // Without an isChosen property the index is -1 and the property is invalid; it then has no
        // notify signal, and nothing is connected.
        const QMetaProperty chosen = button->metaObject()->property(button->metaObject()->indexOfProperty("isChosen"));
        if (chosen.hasNotifySignal())
            connect(button, chosen.notifySignal(), this, metaObject()->method(metaObject()->indexOfSlot("tell()")));
    }

private:
    Q_SLOT void tell()
    {
        if (!static_cast<QQuickItem *>(parent())->hasActiveFocus())
            return;
        if (QAccessible::queryAccessibleInterface(parent())->state().checkable) {
            QAccessible::State changed;
            // The flag says which part of the state changed, not its new value; a reader asks
            // state() for that.
            changed.checked = true;
            QAccessibleStateChangeEvent event(parent(), changed);
            QAccessible::updateAccessibility(&event);
        } else {
            QAccessibleEvent event(parent(), QAccessible::Selection);
            QAccessible::updateAccessibility(&event);
            // The signal also comes when the button stops being chosen, and then there is nothing
            // to name.
            if (parent()->property("isChosen").toBool())
                name(static_cast<QQuickItem *>(parent()));
        }
    }

    // What is shown now. After the Return key readers say nothing by themselves.
    static void name(QQuickItem *button)
    {
        auto *news = new QQuickItem(button->window()->contentItem());
        // Hidden until role and name are written, so that the notification is complete when it
        // appears.
        news->setVisible(false);
        news->setSize({1, 1});
        const auto tell = [&](const char *property, const QVariant &value) {
            // Accessible is an attached property, found only through the imports of a QML context,
            // here the button's.
            QQmlProperty(news, property, qmlContext(button)).write(value);
        };
        tell("Accessible.role", QAccessible::Notification);
        tell("Accessible.name", QAccessible::queryAccessibleInterface(button)->text(QAccessible::Name));
        news->setVisible(true);
        QTimer::singleShot(10s, news, &QObject::deleteLater); // a slow reader has asked for the words by then
    }
};

QAccessibleInterface *SpokenButton::make(const QString &className, QObject *object)
{
    // Qt asks with the name of the object's class and then of its base classes, so this one name
    // catches all kinds of buttons. Null leaves the object to other factories.
    if (className != "QQuickAbstractButton" || !object->property("spokenRole").isValid())
        return nullptr;
    // The search keeps a button to one teller, however often it is asked about.
    if (QAccessible::isActive() && !object->findChild<ChoiceTeller *>({}, Qt::FindDirectChildrenOnly))
        new ChoiceTeller(object);
    return new SpokenButtonInterface(object);
}

#include "SpokenButton.moc"
