#include "Platform/FileCache.h"
#include "Platform/FileOrigin.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(FileCache, ReadsAnewWhatHasChanged)
{
    const QTemporaryDir place;
    const QString file = place.filePath("a.md");
    FileCache<std::optional<QString>> cache;
    int readings = 0;
    bool canBeRead = false; // as when too many files are open
    const auto origin = [&] {
        return cache.value(file, [&] {
            ++readings;
            return canBeRead ? std::optional(FileOrigin::of(file)) : std::nullopt;
        });
    };
    Files::write(file, "one");
    EXPECT_FALSE(origin());
    canBeRead = true;
    EXPECT_EQ(origin(), "");
    EXPECT_EQ(origin(), "");
    EXPECT_EQ(readings, 2);
    FileOrigin::note("https://example.org", file); // its contents are as they were
    EXPECT_EQ(origin(), "https://example.org");
    QFile::remove(file);
    EXPECT_EQ(origin(), "");
}
