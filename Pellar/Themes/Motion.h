#pragma once

#include "Platform/Observed.h"

#include <QDBusConnection>
#include <QQmlEngine>

// How long the springs of the program take to answer, in milliseconds. Use them through Spring and Fade.
class Motion : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(int selection MEMBER selection CONSTANT)
    Q_PROPERTY(int small MEMBER small CONSTANT)
    Q_PROPERTY(int content MEMBER content CONSTANT)
    Q_PROPERTY(int panel MEMBER panel CONSTANT)
    Q_PROPERTY(int collapse MEMBER collapse CONSTANT)
    Q_PROPERTY(int sheet MEMBER sheet CONSTANT)
    Q_PROPERTY(int slide MEMBER slide CONSTANT)
    OBSERVED(bool, isReduced) // the user asked the desktop for few movements

public:
    static Motion *create(QQmlEngine *, QJSEngine *) { return new Motion(QDBusConnection::sessionBus()); }
    explicit Motion(QDBusConnection bus);

    int selection = 180;
    int small = 150;
    int content = 280;
    int panel = 300;
    int collapse = 400;
    int sheet = 350;
    int slide = 800;
};
