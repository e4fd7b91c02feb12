#pragma once

#include <QFocusEvent>
#include <QQmlEngine>

// While a text that can't be changed has the keyboard, the toolkit lets it keep every key, and no shortcut is heard. Nor does the text know
// how the keyboard came to it: its `focusReason` is set here.
class Shortcuts : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE void letThrough(QObject *text) { text->installEventFilter(this); }

private:
    bool eventFilter(QObject *text, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn) {
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            if (reason != Qt::ActiveWindowFocusReason) // it has it again as it had it
                text->setProperty("focusReason", reason);
        }
        if (event->type() != QEvent::ShortcutOverride)
            return false;
        event->ignore();
        return true;
    }
};
