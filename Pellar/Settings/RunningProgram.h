#pragma once

#include "Shared/Outcome.h"

// What the user can be told of the program that runs, and how it is ended.
class RunningProgram : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString version READ version CONSTANT)
    Q_PROPERTY(QString origin READ origin CONSTANT)
    Q_PROPERTY(QString staying READ staying CONSTANT)

public:
    static QString version(); // "Pellar 2.3, build 417"
    static QString origin(); // when it was built and where it runs from, a line each
    static QString staying(); // how it stays when its windows are closed

    Q_INVOKABLE static void quit();
    Q_INVOKABLE static void restart(bool resetting, Outcome *outcome); // with its data or without
};
