#pragma once

#include <QMouseEvent>
#include <QQmlEngine>
#include <QQuickItem>

// Only the left mouse button presses a button. A click with another one ends there all the same: what lies below has a menu of its own,
// which has nothing to do with the button.
class MouseButtons : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE void leaveOnlyLeft(QQuickItem *button)
    {
        button->setAcceptedMouseButtons(Qt::AllButtons);
        button->installEventFilter(this);
    }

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
