#pragma once

#include <QPointer>
#include <QQuickItem>
#include <QQuickWindow>

// An item that sees what happens in its window before anything there does: its `eventFilter` is asked.
class WindowWatcher : public QQuickItem {
    Q_OBJECT

public:
    using QQuickItem::QQuickItem;

protected:
    void itemChange(ItemChange change, const ItemChangeData &data) override
    {
        if (change == ItemSceneChange) {
            if (window_)
                window_->removeEventFilter(this);
            window_ = data.window;
            if (window_)
                window_->installEventFilter(this);
        }
        QQuickItem::itemChange(change, data);
    }

private:
    QPointer<QObject> window_;
};
