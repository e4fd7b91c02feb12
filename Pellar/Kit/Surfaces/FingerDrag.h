#pragma once

#include <QPointer>
#include <QQuickItem>

// Leaves the dragging of a Flickable to fingers. With a mouse it scrolls by its wheel and its bar, and what lies on it gets the press:
//   ListView { FingerDrag { } }
class FingerDrag : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT

public:
    using QQuickItem::QQuickItem;

protected:
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    bool eventFilter(QObject *window, QEvent *event) override;

private:
    QPointer<QObject> window_;
};
