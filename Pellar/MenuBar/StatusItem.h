#pragma once

#include "MenuBar/MainMenu.h"

#include <QSystemTrayIcon>

// The program's sign among those of the desktop. Some desktops show no such signs.
class StatusItem : public QSystemTrayIcon {
public:
    explicit StatusItem(MainMenu &menu);
};
