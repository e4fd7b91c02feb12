#include "Desktop.h"
#include "Failing.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Providers/Local.h"
#include "Records/Keys.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(Keys, AreKeptInTheKeyringWhereOtherProgramsFindThem)
{
    withDesktop([] {
        KeychainKeys keys("test.providers");
        EXPECT_EQ(keys.names(), QStringList());
        keys.set("secret", "Anthropic");
        keys.set("ключ", "OpenAI");
        EXPECT_EQ(keys.key("ANTHROPIC"), "secret");
        EXPECT_EQ(keys.names(), (QStringList{"anthropic", "openai"}));
        EXPECT_EQ(Keyring::lookUp("test.providers", "all-keys"), R"({"anthropic":"secret","openai":"ключ"})");

        Keyring::store("test.older", "Google", "old");
        Keyring::store("test.older", "openai", "older");
        EXPECT_EQ(KeychainKeys("test.older").key("google"), "old");
        EXPECT_EQ(Keyring::lookUp("test.older", "all-keys"), R"({"google":"old","openai":"older"})");
        EXPECT_EQ(Keyring::lookUp("test.older", "Google"), "");

        Keyring::store("test.odd", "all-keys", R"({"google":"old","openai":["new"]})");
        EXPECT_EQ(failure([&] { KeychainKeys("test.odd").set("new", "google"); }),
            "The keyring didn't give the keys: what it holds isn't a list of keys.");
        EXPECT_EQ(Keyring::lookUp("test.odd", "all-keys"), R"({"google":"old","openai":["new"]})");

        // Locked, with nobody there to open it: that isn't the same as having no keys.
        Keyring::lock();
        EXPECT_EQ(failure([&] { keys.set("new", "google"); }), "The keyring didn't give the keys: it's locked. Unlock it, and try again.");
        EXPECT_EQ(failure([] { KeychainKeys("test.new").set("new", "google"); }),
            "The keyring didn't take the keys: it's locked. Unlock it, and try again.");
        EXPECT_EQ(keys.key("openai"), "ключ");
        EXPECT_EQ(failure([] { KeychainKeys("test.providers-2").names(); }), "");
    });
}

TEST(Keys, CantBeReadWithoutAKeyring)
{
    EXPECT_TRUE(failure([] { KeychainKeys("test.nowhere").names(); }).startsWith("The keyring didn't give the keys: "));
}

TEST(Keys, InAFileAreForTheUserAloneAndNeverLost)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("keys.json");
    FileKeys keys(file);
    EXPECT_EQ(keys.key("openai"), std::nullopt);
    keys.set("one", "openai");
    keys.set("two", "OpenAI");
    keys.set("", "Google");
    EXPECT_EQ(keys.key("OPENAI"), "two");
    EXPECT_EQ(keys.names(), QStringList{"OpenAI"});
    struct stat facts;
    ASSERT_EQ(::stat(file.toUtf8().constData(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0600u);
    Files::write(file, "{\"a\": \"b\",}");
    EXPECT_EQ(failure([&] { keys.set("three", "openai"); }), "Couldn't read " + file + ": it isn't a list of keys.");
    EXPECT_THROW(keys.names(), Failure);
    EXPECT_EQ(Files::read(file), "{\"a\": \"b\",}");
}

TEST(Keys, AreFoundForAModel)
{
    const QTemporaryDir folder;
    Files::write(folder.filePath("bad"), "[]");
    const auto first = std::make_shared<MemoryKeys>(QMap<QString, QString>{{"ACME", ""}}), second = std::make_shared<MemoryKeys>();
    second->set("key", "Acme");
    const Keys keys{{std::make_shared<FileKeys>(folder.filePath("bad")), first, second}};
    const Model model{.provider = "acme", .id = "m", .name = "M"}, other{.provider = "other", .id = "o", .name = "O"};
    EXPECT_EQ(keys.keyFor(model), "key");
    EXPECT_TRUE(failure([&] { keys.keyFor(other); }).startsWith("Couldn't read "));
    EXPECT_EQ(failure([&] { Keys{{first}}.keyFor(other); }), "There's no other key, which O needs.");
    EXPECT_EQ(Keys().keyFor(Local::placeholder()), std::nullopt);
    EXPECT_TRUE(Keys().hasKeyFor(Local::placeholder()));
    EXPECT_FALSE(Keys().hasKeyFor({.provider = "pellar-cloud", .id = "text"}));
    EXPECT_EQ(failure([] { Keys().set("key", "acme"); }), "There's nowhere to keep keys.");
    EXPECT_EQ(failure([] { Keys().set({}, "acme"); }), "");
    Keys{{first, second}}.set({}, "acme"); // wherever it is
    EXPECT_EQ(second->key("acme"), std::nullopt);
}
