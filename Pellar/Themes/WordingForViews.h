#pragma once

#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QQmlEngine>

// Gives views the words that name the system, Wording.fileBrowser, and counts things: Wording.counted(3, "agent").
class WordingForViews : public QObject {
    Q_OBJECT
    QML_NAMED_ELEMENT(Wording)
    QML_SINGLETON
    Q_PROPERTY(QString machine MEMBER machine CONSTANT)
    Q_PROPERTY(QString desktopApp MEMBER desktopApp CONSTANT)
    Q_PROPERTY(QString systemName MEMBER systemName CONSTANT)
    Q_PROPERTY(QString fileBrowser MEMBER fileBrowser CONSTANT)
    Q_PROPERTY(QString keyKeeper MEMBER keyKeeper CONSTANT)
    Q_PROPERTY(QString shellName MEMBER shellName CONSTANT)
    Q_PROPERTY(QString menuBar MEMBER menuBar CONSTANT)
    Q_PROPERTY(QString shareWays MEMBER shareWays CONSTANT)
    Q_PROPERTY(QString commandKey MEMBER commandKey CONSTANT)

public:
    Q_INVOKABLE static QString counted(int count, const QString &thing) { return Text::counted(count, thing); }

private:
    QString machine = MACHINE;
    QString desktopApp = DESKTOP_APP;
    QString systemName = SYSTEM_NAME;
    QString fileBrowser = FILE_BROWSER;
    QString keyKeeper = KEY_KEEPER;
    QString shellName = SHELL_NAME;
    QString menuBar = MENU_BAR;
    QString shareWays = SHARE_WAYS;
    QString commandKey = COMMAND_KEY;
};
