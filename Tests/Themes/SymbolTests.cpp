#include "SourcePath.h"
#include "Themes/Symbol.h"

#include <QDirIterator>
#include <QPainterPath>
#include <QRegularExpression>
#include <gtest/gtest.h>

TEST(Symbol, HasAPictureForEveryNameInUse)
{
    QStringList names = Symbol::names();
    static const QRegularExpression use(R"re((?:\bsymbol: |Symbol \{[^{}]*?\bname: )"([^"]+)")re");
    QDirIterator views(sourcePath("Pellar"), {"*.qml"}, QDir::Files, QDirIterator::Subdirectories);
    while (views.hasNext()) {
        QFile view(views.next());
        ASSERT_TRUE(view.open(QIODevice::ReadOnly));
        for (auto found = use.globalMatch(QString::fromUtf8(view.readAll())); found.hasNext();)
            names.append(found.next().captured(1));
    }
    for (const QString &name : names)
        EXPECT_FALSE(Symbol::outline(name).isEmpty()) << qPrintable(name);
}
