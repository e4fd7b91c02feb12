#include "App/ViewCache.h"
#include "Platform/Files.h"
#include "Platform/ThisProgram.h"

#include <QStandardPaths>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(ViewCache, HasItsRoomBeforeTheDiskFills)
{
    ViewCache::heedRoom();
    const QByteArray folder = qgetenv("MESA_SHADER_CACHE_DIR");
    qunsetenv("MESA_SHADER_CACHE_DIR");
    EXPECT_TRUE(folder.startsWith(ThisProgram::cacheFolder().toUtf8()));
    struct stat index;
    ASSERT_EQ(::stat((folder + "/mesa_shader_cache/index").constData(), &index), 0);
    EXPECT_EQ(index.st_size, 1'310'728);
    EXPECT_GE(index.st_blocks * 512, index.st_size);
}

TEST(ViewCache, LosesWhatIsCutOffOrOfAnotherBuild)
{
    ViewCache::mend();
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/qmlcache";
    const QByteArray whole = QByteArray("qv4cdata").leftJustified(24, '-') + QByteArray("\x20\0\0\0", 4) + "view";
    Files::makeFolder(folder);
    for (int size : {32, 31, 8})
        Files::write(folder + QString("/%1.qmlc").arg(size), whole.left(size));
    ViewCache::mend();
    for (int size : {32, 31, 8})
        EXPECT_EQ(QFile::exists(folder + QString("/%1.qmlc").arg(size)), size == 32);
    Files::write(folder + "/build", "an older one");
    ViewCache::mend();
    EXPECT_FALSE(QFile::exists(folder + "/32.qmlc"));
}
