#include "MenuBar/StatusItem.h"

StatusItem::StatusItem(MainMenu &menu) : QSystemTrayIcon(QIcon(":/Pellar/Shared/Pellar.svg"))
{
    setToolTip("Pellar");
    setContextMenu(&menu);
    connect(this, &QSystemTrayIcon::activated, &menu, [&menu](ActivationReason reason) {
        if (reason != Context)
            emit menu.opened();
    });
    show();
}
