#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

// The program's sign among those of the desktop, and its menu. Some desktops show no such signs.
class StatusItem : public QObject {
    Q_OBJECT

public:
    StatusItem();

    Q_SIGNAL void opened();
    Q_SIGNAL void quit();

private:
    void showThemes();

    QMenu menu_;
    QMenu *themes_;
    QSystemTrayIcon sign_;
};
