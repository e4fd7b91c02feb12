#pragma once

#include "Made/ArtifactKind.h"

#include <QQmlEngine>

// What the pages of the shelves say, for views.
class ArtifactShelves : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QList<int> kinds(ArtifactShelf::Value shelf);
    Q_INVOKABLE static QString label(int kind); // of several things: "Images"
    Q_INVOKABLE static QString nothing(ArtifactShelf::Value shelf); // while the shelf is empty
};
