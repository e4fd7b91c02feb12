/*
 * Builds the menu once and then keeps its changing parts up to date by signals: showUpdates()
 * rewords, enables or hides the update entries, and showThemes() fills the theme menu anew. What
 * an entry does is either passed on as a signal of the menu or left to a shared object or a
 * function here. Both ways to open it end in openAt().
 */
#include "MenuBar/MainMenu.h"

#include "Kit/Notices.h"
#include "Shared/About.h"
#include "Themes/ThemeChoice.h"
#include "Updates/UpdateManager.h"

#include <QActionGroup>
#include <QCursor>
#include <QGuiApplication>
#include <QMessageBox>
#include <QPointer>
#include <QWindow>

static void tellAbout()
{
    // The box deletes itself when closed, which empties this pointer; asked for again while it is
    // open, the same box comes to the front.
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

// A check that the user asked for tells its result, wherever they are by then.
static void checkForUpdates()
{
    UpdateManager &updates = UpdateManager::shared();
    const auto tell = [&updates] {
        Notices::show(updates.status(), updates.errorMessage().isEmpty() ? updates.lastResult() : updates.errorMessage());
    };
    updates.check(false);
    // A check that is still running is reported at the next change of isBusy, once; one that has
    // already ended would send no such signal and is told right away.
    if (updates.isBusy())
        QObject::connect(&updates, &UpdateManager::isBusyChanged, &updates, tell, Qt::SingleShotConnection);
    else
        tell();
}

MainMenu::MainMenu()
{
    addAction("Open Pellar", this, &MainMenu::opened);
    addAction("System Tray Panel", this, &MainMenu::panelWanted);
    addAction("About Pellar", tellAbout);
    UpdateManager &updates = UpdateManager::shared();
    check_ = addAction("", checkForUpdates);
    restart_ = addAction("", &updates, &UpdateManager::restartToUpdate);
    themes_ = addMenu("Theme");
    addSeparator();
    addAction("Quit Pellar", this, &MainMenu::quit);
    connect(&ThemeChoice::shared(), &ThemeChoice::nameChanged, this, &MainMenu::showThemes);
    // The signals tell only of later changes, so the first state is shown by hand.
    showThemes();
    for (const auto change : {&UpdateManager::isBusyChanged, &UpdateManager::hasStagedUpdateChanged, &UpdateManager::updateVersionChanged})
        connect(&updates, change, this, &MainMenu::showUpdates);
    showUpdates();
}

void MainMenu::showUpdates()
{
    const UpdateManager &updates = UpdateManager::shared();
    check_->setText(updates.isBusy() ? "Looking for an Update…" : "Check for Updates");
    check_->setEnabled(updates.isThisApp && !updates.isBusy());
    restart_->setText("Restart to Update to " + updates.updateVersion().value_or("the New Pellar"));
    restart_->setVisible(updates.hasStagedUpdate() && !updates.isBusy());
}

void MainMenu::openAt(const QPoint &place)
{
    winId(); // makes its own window, which some display systems place by the one below
    windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    popup(place);
}

void MainMenu::openAtPointer()
{
    openAt(QCursor::pos());
}

void MainMenu::openInWindow()
{
    const QRect window = QGuiApplication::focusWindow() ? QGuiApplication::focusWindow()->geometry() : QRect();
    // Without a focused window, or with the pointer inside it, the menu opens at the pointer;
    // otherwise near the window's corner: one at (100, 200) gives (140, 240).
    openAt(window.isNull() || window.contains(QCursor::pos()) ? QCursor::pos() : window.topLeft() + QPoint(40, 40));
}

// The dark ones, then the light ones.
void MainMenu::showThemes()
{
    themes_->clear();
    auto *one = new QActionGroup(themes_); // choosing the one that is ticked leaves its tick
    // Clearing the menu removes its actions but not this group, so each group goes at the next
    // change of theme, when a new one is made.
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
