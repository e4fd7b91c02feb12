#pragma once

#include <QQmlEngine>
#include <QQuickItem>

// A list view makes its rows as they come into view. The Tab key and a screen reader would follow that order, not the one that is seen.
class RowOrder : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // For a row that was just made, and the one behind it, which may not be there yet.
    Q_INVOKABLE void put(QQuickItem *row, QQuickItem *next)
    {
        if (next && next != row && next->parentItem() == row->parentItem())
            row->stackBefore(next);
    }
};
