#pragma once

#include "MenuBar/MainMenu.h"
#include "MenuBar/PanelWindow.h"

#include <QSystemTrayIcon>
#include <memory>

// The program's sign among those of the desktop, and the panel that a click on it opens. Some desktops show no such signs: there the
// menu opens the panel.
class StatusItem : public QSystemTrayIcon {
public:
    explicit StatusItem(MainMenu &menu);

private:
    void press();
    PanelWindow &panel(); // made when it is first opened

    MainMenu &menu_;
    std::unique_ptr<PanelWindow> panel_;
};
