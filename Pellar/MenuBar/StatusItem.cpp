#include "MenuBar/StatusItem.h"

#include "Shared/About.h"
#include "Themes/ThemeChoice.h"

#include <QMessageBox>

static void tellAbout()
{
    static QPointer<QMessageBox> box;
    if (!box) {
        box = new QMessageBox(QMessageBox::NoIcon, "About Pellar", "Pellar\n" + About::versionAndBuild(), QMessageBox::Ok);
        box->setIconPixmap(QIcon(":/Pellar/Shared/Pellar.svg").pixmap(64, 64));
        box->setAttribute(Qt::WA_DeleteOnClose);
        box->setModal(false);
    }
    box->show();
    box->raise();
    box->activateWindow();
}

StatusItem::StatusItem() : sign_(QIcon(":/Pellar/Shared/Pellar.svg"))
{
    menu_.addAction("Open Pellar", this, &StatusItem::opened);
    menu_.addAction("About Pellar", tellAbout);
    themes_ = menu_.addMenu("Theme");
    menu_.addSeparator();
    menu_.addAction("Quit Pellar", this, &StatusItem::quit);
    connect(&ThemeChoice::shared(), &ThemeChoice::nameChanged, this, &StatusItem::showThemes);
    showThemes();

    sign_.setToolTip("Pellar");
    sign_.setContextMenu(&menu_);
    connect(&sign_, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason != QSystemTrayIcon::Context)
            emit opened();
    });
    sign_.show();
}

// The dark ones, then the light ones.
void StatusItem::showThemes()
{
    themes_->clear();
    const QString chosen = Theme::named(ThemeChoice::shared().name()).name;
    for (const bool isLight : {false, true}) {
        for (const Theme &theme : Theme::all()) {
            if (theme.isLight != isLight)
                continue;
            QAction *action = themes_->addAction(theme.name, this, [name = theme.name] { ThemeChoice::shared().setName(name); });
            action->setCheckable(true);
            action->setChecked(theme.name == chosen);
        }
        if (!isLight)
            themes_->addSeparator();
    }
}
