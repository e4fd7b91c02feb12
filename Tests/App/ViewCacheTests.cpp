#include "App/ViewCache.h"
#include "Platform/Files.h"

#include <QStandardPaths>
#include <gtest/gtest.h>

TEST(ViewCache, LosesWhatIsCutOff)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/qmlcache";
    const QByteArray whole = QByteArray("qv4cdata").leftJustified(24, '-') + QByteArray("\x20\0\0\0", 4) + "view";
    Files::makeFolder(folder);
    for (int size : {32, 31, 8})
        Files::write(folder + QString("/%1.qmlc").arg(size), whole.left(size));
    ViewCache::mend();
    for (int size : {32, 31, 8})
        EXPECT_EQ(QFile::exists(folder + QString("/%1.qmlc").arg(size)), size == 32);
}
