#pragma once

#include <QEvent>
#include <QQmlEngine>

// While a text that can't be changed has the keyboard, the toolkit lets it keep every key, and no shortcut is heard.
class Shortcuts : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE void letThrough(QObject *text) { text->installEventFilter(this); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::ShortcutOverride)
            return false;
        event->ignore();
        return true;
    }
};
