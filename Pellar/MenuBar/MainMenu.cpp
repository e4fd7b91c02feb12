#include "MenuBar/MainMenu.h"

#include "Shared/About.h"
#include "Themes/ThemeChoice.h"

#include <QActionGroup>
#include <QCursor>
#include <QGuiApplication>
#include <QMessageBox>
#include <QPointer>
#include <QWindow>

static void tellAbout()
{
    static QPointer<QMessageBox> box;
    if (!box) {
        box = new QMessageBox(QMessageBox::NoIcon, "About Pellar", "Pellar\nv. " + About::versionAndBuild(), QMessageBox::Ok);
        box->setIconPixmap(QIcon(":/Pellar/Shared/Pellar.svg").pixmap(64, 64));
        box->setAttribute(Qt::WA_DeleteOnClose);
        box->setModal(false);
    }
    box->show();
    box->raise();
    box->activateWindow();
}

MainMenu::MainMenu()
{
    addAction("Open Pellar", this, &MainMenu::opened);
    addAction("System Tray Panel", this, &MainMenu::panelWanted);
    addAction("About Pellar", tellAbout);
    themes_ = addMenu("Theme");
    addSeparator();
    addAction("Quit Pellar", this, &MainMenu::quit);
    connect(&ThemeChoice::shared(), &ThemeChoice::nameChanged, this, &MainMenu::showThemes);
    showThemes();
}

void MainMenu::openAtPointer()
{
    winId(); // makes its own window, which some display systems place by the one below
    windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    popup(QCursor::pos());
}

// The dark ones, then the light ones.
void MainMenu::showThemes()
{
    themes_->clear();
    auto *one = new QActionGroup(themes_); // choosing the one that is ticked leaves its tick
    connect(&ThemeChoice::shared(), &ThemeChoice::nameChanged, one, &QObject::deleteLater);
    const QString chosen = Theme::named(ThemeChoice::shared().name()).name;
    for (const bool isLight : {false, true}) {
        for (const Theme &theme : Theme::all()) {
            if (theme.isLight != isLight)
                continue;
            QAction *action = themes_->addAction(theme.name, this, [name = theme.name] { ThemeChoice::shared().setName(name); });
            action->setCheckable(true);
            action->setActionGroup(one);
            action->setChecked(theme.name == chosen);
        }
        if (!isLight)
            themes_->addSeparator();
    }
}
