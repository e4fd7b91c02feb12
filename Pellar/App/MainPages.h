#pragma once

#include "Platform/Observed.h"

#include <QtQml/qqmlregistration.h>

// The pages of the main window, one after the other: the launch screen, the choice of an AI where there is none yet, and the workspace.
class MainPages : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QString, page) // the file of its view
    OBSERVED(bool, isLast)
    Q_PROPERTY(QStringList all READ all CONSTANT)

public:
    MainPages();

    static const QStringList &all();
    Q_INVOKABLE void goOn();
};
