#pragma once

#include <QQuickItem>

class FileDrags : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Lets the file hang at the pointer until it is dropped somewhere. Returns at once.
    Q_INVOKABLE void begin(const QString &file, QQuickItem *from);

    static QPixmap picture(const QString &file, qreal scale);
};
