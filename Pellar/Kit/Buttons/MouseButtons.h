#pragma once

#include <QMouseEvent>
#include <QQmlEngine>

// As soon as a handler stands in a button, the toolkit gives that every button of the mouse: a right click would press it, too. It ends
// there: what lies below has a menu of its own, which has nothing to do with the button.
class MouseButtons : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE void leaveOnlyLeft(QObject *button) { button->installEventFilter(this); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        const QEvent::Type type = event->type();
        const bool isClick = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease || type == QEvent::MouseButtonDblClick;
        if (!isClick || static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
            return false;
        event->accept();
        return true;
    }
};
