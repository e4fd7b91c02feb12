#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(Files, TellsAMissingFileFromOneThatCantBeRead)
{
    const QTemporaryDir folder;
    EXPECT_EQ(Files::read(folder.filePath("missing")), std::nullopt);
    EXPECT_THROW(Files::read(folder.path()), Failure);
    ASSERT_EQ(::mkfifo(folder.filePath("pipe").toUtf8().constData(), 0600), 0);
    EXPECT_THROW(Files::read(folder.filePath("pipe")), Failure);
    Files::write(folder.filePath("latin"), "caf\xe9");
    EXPECT_THROW(Files::readText(folder.filePath("latin")), Failure);
    EXPECT_GT(Files::read("/proc/self/status")->size(), 100);
}

TEST(Files, KeepsTheModeOfWhatItReplacesAndFollowsLinks)
{
    const QTemporaryDir folder;
    const QString script = folder.filePath("run.sh");
    Files::write(script, "a");
    ::chmod(script.toUtf8().constData(), 0755);
    Files::write(script, "b");
    EXPECT_TRUE(QFile::permissions(script).testFlag(QFile::ExeOwner));
    QFile::link(folder.path(), folder.filePath("link"));
    EXPECT_EQ(Files::resolved(folder.filePath("link/new/../file")), QFileInfo(folder.path()).canonicalFilePath() + "/file");
    QFile::link("not/yet/../there", folder.filePath("early"));
    EXPECT_EQ(Files::resolved(folder.filePath("early/file")), QFileInfo(folder.path()).canonicalFilePath() + "/not/there/file");
    QFile::link("round", folder.filePath("round"));
    EXPECT_EQ(Files::resolved(folder.filePath("round")), QFileInfo(folder.path()).canonicalFilePath() + "/round");
    Files::append(script, "c");
    EXPECT_EQ(Files::read(script), QByteArray("bc\n"));
}

TEST(JsonText, WritesTheFormOfFilesAndReadsNothingEndless)
{
    const Json value = {{"b", {1, 2.5, "a/b"}}, {"a", Json::object()}};
    EXPECT_EQ(JsonText::pretty(value), "{\n  \"a\" : {},\n  \"b\" : [\n    1,\n    2.5,\n    \"a/b\"\n  ]\n}");
    EXPECT_EQ(JsonText::compact(value, JsonText::Slashes::Escaped), R"({"a":{},"b":[1,2.5,"a\/b"]})");
    EXPECT_EQ(JsonText::ordered(value), R"({"b":[1,2.5,"a/b"],"a":{}})");
    EXPECT_EQ(JsonText::read(QByteArray(100000, '[')), std::nullopt);
    EXPECT_EQ(JsonObject::texts(*JsonText::read(R"({"a":["x","y"],"b":[1]})"), "a"), (QStringList{"x", "y"}));
    EXPECT_EQ(JsonObject::integer(*JsonText::read(R"({"a":3.0})"), "a"), 3);
}
