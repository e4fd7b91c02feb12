#pragma once

#include <QAccessibleObject>
#include <QQuickItem>

// An item as a screen reader meets it: where it is, and the name that its view gives it. One that can have the keyboard can be given it.
class SpokenItem : public QAccessibleObject, public QAccessibleActionInterface {
public:
    explicit SpokenItem(QObject *item) : QAccessibleObject(item) { }

    QString text(QAccessible::Text kind) const override;
    QRect rect() const override;
    QWindow *window() const override;
    QAccessibleInterface *parent() const override;

    int childCount() const override { return 0; }
    QAccessibleInterface *child(int) const override { return nullptr; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }

    void *interface_cast(QAccessible::InterfaceType type) override;
    QStringList actionNames() const override { return {setFocusAction()}; }
    void doAction(const QString &action) override;
    QStringList keyBindingsForAction(const QString &) const override { return {}; }

protected:
    QQuickItem *item() const { return static_cast<QQuickItem *>(object()); }
    QAccessible::State standing() const; // whether it can be seen and used, as far as the toolkit knows, and has the keyboard
};
