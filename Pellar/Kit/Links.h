#pragma once

#include <QQmlEngine>

class Links : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Opens what a link in a text leads to: a page or a letter. A file is only shown in its folder: opening it could start it.
    Q_INVOKABLE static void open(const QString &link);

    // Shows the file in its folder.
    Q_INVOKABLE static void show(const QString &file);
};
