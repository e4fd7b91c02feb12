#pragma once

#include <QQmlEngine>

// What no program is there for is said in a box.
class Links : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Opens what a link in a text leads to: a page or a letter. A file is only shown in its folder: opening it could start it.
    Q_INVOKABLE static void open(const QString &link);

    // Opens a file or folder with the program that the user has for it. What would run is only shown in its folder: an agent may have
    // written it.
    Q_INVOKABLE static void openFile(const QString &file);

    // Shows the file in its folder.
    Q_INVOKABLE static void show(const QString &file);
};
