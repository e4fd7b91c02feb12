#pragma once

#include <QAccessibleObject>
#include <QQuickItem>

// An item as a screen reader meets it: where it is, and the name that its view gives it.
class SpokenItem : public QAccessibleObject {
public:
    explicit SpokenItem(QObject *item) : QAccessibleObject(item) { }

    QString text(QAccessible::Text kind) const override;
    QRect rect() const override;
    QWindow *window() const override;
    QAccessibleInterface *parent() const override;

protected:
    QQuickItem *item() const { return static_cast<QQuickItem *>(object()); }
    QAccessible::State sight() const; // whether it can be seen, as far as the toolkit knows
};
