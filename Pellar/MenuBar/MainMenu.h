#pragma once

#include <QMenu>

// The program's menu. It opens at the status item, and in the main window for those whose desktop shows no such items.
class MainMenu : public QMenu {
    Q_OBJECT

public:
    MainMenu();

    // Over the window in which the user works.
    void openAtPointer();
    // In that window, wherever the pointer is.
    Q_SLOT void openInWindow();

    Q_SIGNAL void opened(); // Pellar shall show itself
    Q_SIGNAL void panelWanted();
    Q_SIGNAL void quit();

private:
    void openAt(const QPoint &place);
    void showThemes();
    void showUpdates();

    QAction *check_, *restart_;
    QMenu *themes_;
};
