#include "MenuBar/MainMenu.h"
#include "Themes/ThemeChoice.h"

#include <gtest/gtest.h>

TEST(MainMenu, TicksTheThemeInForce)
{
    MainMenu menu;
    const auto ticked = [&] {
        QStringList names;
        for (const QAction *theme : menu.findChild<QMenu *>()->actions())
            if (theme->isChecked())
                names.append(theme->text());
        return names;
    };
    const QString before = ThemeChoice::shared().name();
    for (int times = 0; times < 2; ++times) { // also when it was chosen already
        for (QAction *theme : menu.findChild<QMenu *>()->actions())
            if (theme->text() == Theme::all().last().name) {
                theme->trigger();
                break;
            }
        EXPECT_EQ(ticked(), QStringList{Theme::all().last().name});
    }
    ThemeChoice::shared().setName(before);
}
