#pragma once

#include <QMouseEvent>
#include <QQmlEngine>

// As soon as a handler stands in a button, the toolkit gives that every button of the mouse: a right click would press it, too.
class MouseButtons : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE void leaveOnlyLeft(QObject *button) { button->installEventFilter(this); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        if (!isPress || static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
            return false;
        event->ignore();
        return true;
    }
};
