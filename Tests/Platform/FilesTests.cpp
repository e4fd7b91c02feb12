#include "FullDisk.h"
#include "OrdinaryUser.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Trouble.h"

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

TEST(Files, KeepsTheModeAndGroupOfWhatItReplaces)
{
    const QTemporaryDir folder;
    const QString script = folder.filePath("run.sh");
    const uint group = ::geteuid() == 0 ? 100 : ::getegid(); // only root can take any
    Files::write(script, "a");
    ASSERT_EQ(::chown(script.toUtf8().constData(), -1, group), 0);
    ::chmod(script.toUtf8().constData(), 0755);
    Files::write(script, "b");
    EXPECT_TRUE(QFile::permissions(script).testFlag(QFile::ExeOwner));
    EXPECT_EQ(QFileInfo(script).groupId(), group);
}

TEST(Files, CopiesADiscIntoWhatTheUserCanChange)
{
    const QTemporaryDir folder;
    const QByteArray disc = folder.filePath("disc").toUtf8();
    Files::makeFolder(disc + "/docs");
    Files::write(disc + "/docs/a.md", "a");
    for (const auto &[path, mode] : {std::pair{"/docs/a.md", 0444}, {"/docs", 0555}, {"", 0555}})
        ASSERT_EQ(::chmod((disc + path).constData(), mode), 0);
    asOrdinaryUser([&] {
        EXPECT_NO_THROW(Files::copy(disc, folder.filePath("mine")));
        EXPECT_NO_THROW(Files::write(folder.filePath("mine/docs/a.md"), "b"));
        EXPECT_NO_THROW(Files::write(folder.filePath("mine/docs/b.md"), "b"));
    });
    for (const char *path : {"", "/docs"})
        ::chmod((disc + path).constData(), 0755); // or the folder couldn't be removed
}

TEST(Files, AppendsWholeLines)
{
    const QTemporaryDir folder;
    const QString log = folder.filePath("log");
    Files::append(log, "a");
    Files::write(log, *Files::read(log) + "cut o");
    Files::append(log, "b");
    Files::append(log, "c");
    EXPECT_EQ(Files::read(log), QByteArray("a\ncut o\nb\nc\n"));
}

TEST(Files, KeepsTheOldFileWhenThereIsNoRoomForTheNewOne)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("chat.json");
    Files::write(path, "old");
    {
        const FullDisk disk;
        EXPECT_THROW(Files::write(path, "new"), Failure);
    }
    QString trouble;
    {
        const FullDisk disk(20'000);
        trouble = troubleWith([&] { Files::write(path, QByteArray(50'000, 'x')); });
    }
    EXPECT_EQ(trouble, "“chat.json” couldn't be written: No space left on device.");
    EXPECT_EQ(Files::read(path), QByteArray("old"));
}

TEST(Files, FollowsEveryLinkOfAPath)
{
    const QTemporaryDir temporary;
    const QString folder = QFileInfo(temporary.path()).canonicalFilePath() + '/';
    QDir(folder).mkpath("far/sub");
    QFile::link("far/sub", folder + "link");
    QFile::link("not/yet/../there", folder + "early");
    QFile::link("none/../round", folder + "round");
    const std::pair<QString, QString> cases[] = {
        {"link/new", "far/sub/new"},
        {"link/../secret", "far/secret"}, // as the system opens it
        {"new/../link/./x/../y/", "far/sub/y"},
        {"early/file", "not/there/file"},
        {"round", "round"},
    };
    for (const auto &[path, meant] : cases)
        EXPECT_EQ(Files::resolved(folder + path), folder + meant) << qPrintable(path);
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

TEST(JsonText, UnderstandsWhatTheLibraryDoes)
{
    const std::string texts[] = {"\ufeff {\"a\": 1, \"b\": [], \"a\": {\"\": \"\"}}", "[18446744073709551616, -0, 1e-400, 0.1, true, null]",
        "00", "1.", "1e999", "nul", "[1,]", "{\"a\" 1}", "{1:2}", "[1 2]", R"("\"\\\/\b\f\n\r\t\u00e4\ud83d\ude00\u0000")", R"("\ud83d")",
        R"("\ude00")", R"("\u+123")", R"("\x")", "\"\\", "\"a\nb\"", "\"\xc0\x80\"", "\"\xed\xa0\x80\"", std::string("[1]\n\0\0", 6), ""};
    for (const std::string &text : texts) {
        const Json known = Json::parse(text, nullptr, false);
        const std::optional<Json> read = JsonText::read(QByteArray::fromStdString(text));
        EXPECT_EQ(read.has_value(), !known.is_discarded()) << text;
        if (read) {
            EXPECT_EQ(JsonText::ordered(*read).toStdString(), known.dump()) << text;
        }
    }
    const Json odd = std::string("\x01\n\"\\/\x7f\xff\xe2\x80!");
    EXPECT_EQ(JsonText::ordered(odd).toStdString(), odd.dump(-1, ' ', false, Json::error_handler_t::replace));
}
