#pragma once

#include <QMenu>

// The program's menu. It opens at the status item, and in the main window for those whose desktop shows no such items.
class MainMenu : public QMenu {
    Q_OBJECT

public:
    MainMenu();

    // Over the window in which the user works.
    Q_SLOT void openAtPointer();

    Q_SIGNAL void opened(); // Pellar shall show itself
    Q_SIGNAL void panelWanted();
    Q_SIGNAL void quit();

private:
    void showThemes();
    void showUpdates();

    QAction *check_, *restart_;
    QMenu *themes_;
};
