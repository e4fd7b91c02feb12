#include "Home.h"
#include "Themes/Fonts.h"
#include "Themes/Surroundings.h"
#include "Themes/ThemeChoice.h"

#include <QApplication>
#include <QQuickView>
#include <QTest>

// Writes a picture of each page in each theme into the folder that is given.
int main(int count, char **words)
{
    if (count < 2)
        qFatal("gallery FOLDER");
    const Home home;
    QApplication application(count, words);
    Fonts::use();
    const QDir folder(words[1]);
    folder.mkpath(".");
    ViewEngine engine;
    for (const QFileInfo &page : QDir(":/Gallery").entryInfoList()) {
        QQuickView window(&engine, nullptr);
        window.setSource(QUrl("qrc" + page.filePath()));
        window.show();
        for (const Theme &theme : Theme::all()) {
            ThemeChoice::shared().setName(theme.name);
            QTest::qWait(700); // until the background is painted and nothing moves any more
            if (!window.grabWindow().save(folder.filePath(page.baseName() + ' ' + theme.name + ".png")))
                qFatal("no picture could be written into %s", qPrintable(folder.path()));
        }
    }
}
