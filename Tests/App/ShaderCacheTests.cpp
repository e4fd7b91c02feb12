#include "App/ShaderCache.h"
#include "Platform/ThisProgram.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(ShaderCache, HasItsRoomBeforeTheDiskFills)
{
    ShaderCache::heedRoom();
    const QByteArray folder = qgetenv("MESA_SHADER_CACHE_DIR");
    qunsetenv("MESA_SHADER_CACHE_DIR");
    EXPECT_TRUE(folder.startsWith(ThisProgram::cacheFolder().toUtf8()));
    struct stat index;
    ASSERT_EQ(::stat((folder + "/mesa_shader_cache/index").constData(), &index), 0);
    EXPECT_EQ(index.st_size, 1'310'728);
    EXPECT_GE(index.st_blocks * 512, index.st_size);
}
