#pragma once

#include <QQuickItem>

// What can be read and pressed in a view, as a screen reader says it in one go.
class SpokenCard : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString words(QQuickItem *card);
};
