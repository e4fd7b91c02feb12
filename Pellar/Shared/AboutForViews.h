#pragma once

#include "Platform/ThisProgram.h"
#include "Shared/About.h"

#include <QQmlEngine>

// Gives views what the program says of itself: About.versionAndBuild.
class AboutForViews : public QObject {
    Q_OBJECT
    QML_NAMED_ELEMENT(About)
    QML_SINGLETON
    Q_PROPERTY(QString version MEMBER version CONSTANT)
    Q_PROPERTY(QString build MEMBER build CONSTANT)
    Q_PROPERTY(QString versionAndBuild MEMBER versionAndBuild CONSTANT)
    Q_PROPERTY(QString machine MEMBER machine CONSTANT)

    QString version = ThisProgram::facts().version;
    QString build = ThisProgram::facts().build;
    QString versionAndBuild = About::versionAndBuild();
    QString machine = About::machine();
};
