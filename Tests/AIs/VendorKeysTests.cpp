#include "AIs/Keys/VendorKeys.h"
#include "PlayedVendor.h"
#include "Wait.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

static QString troubleOf(const std::function<void(const VendorKeys::Done &)> &start)
{
    std::optional<QString> trouble;
    start([&](const QString &message) { trouble = message; });
    EXPECT_TRUE(eventually([&] { return trouble.has_value(); }));
    return trouble.value_or("It never came back.");
}

static QStringList filesWith(const QByteArray &text, const QString &folder)
{
    QStringList names;
    QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        if (file.open(QFile::ReadOnly) && file.readAll().contains(text))
            names.append(file.fileName());
    }
    return names;
}

TEST(VendorKeys, SaysWhatWentWrongWhateverTheStoreThrows)
{
    struct OddKeys : MemoryKeys {
        void set(const std::optional<QString> &, const QString &) override { throw std::runtime_error("The store is odd."); }
    };
    VendorKeys keys(std::make_shared<OddKeys>());
    EXPECT_EQ(troubleOf([&](const VendorKeys::Done &done) { keys.remove("OpenAI", done); }), "The store is odd.");
}

TEST(VendorKeys, ReadsAllKeysOnceTheyAreUnlocked)
{
    struct LockedKeys : MemoryKeys {
        using MemoryKeys::MemoryKeys;
        QStringList names() const override { return isLocked ? throw Failure("It's locked.") : MemoryKeys::names(); }
        void set(const std::optional<QString> &key, const QString &name) override
        {
            isLocked = false; // the user is asked
            MemoryKeys::set(key, name);
        }
        std::atomic<bool> isLocked = true;
    };
    const PlayedVendor vendor("openai", "sk-right-0123456789");
    VendorKeys keys(std::make_shared<LockedKeys>(QMap<QString, QString>{{"google", "other"}}));
    EXPECT_TRUE(eventually([&] { return keys.trouble() == "It's locked."; }));
    EXPECT_EQ(troubleOf([&](const VendorKeys::Done &done) { keys.keepChecked("sk-right-0123456789", "OpenAI", done); }), "");
    EXPECT_TRUE(eventually([&] { return keys.has("google") && keys.has("openai") && keys.trouble().isEmpty(); }));
}

TEST(VendorKeys, KeepsOnlyAKeyThatTheProviderAcceptsAndOnlyInItsStore)
{
    const PlayedVendor vendor("openai", "sk-right-0123456789");
    const QTemporaryDir folder;
    const QString models = folder.filePath("models.json");
    AddedModels::add({.provider = "openai", .id = "a"}, models);
    AddedModels::add({.provider = "google", .id = "b"}, models);
    const auto store = std::make_shared<MemoryKeys>();
    QStringList changed;
    VendorKeys keys(store, models);
    QObject::connect(&keys, &VendorKeys::changed, [&](const QString &provider) { changed.append(provider); });
    const auto keep = [&](const QString &key) {
        return troubleOf([&](const VendorKeys::Done &done) { keys.keepChecked(key, "OpenAI", done); });
    };

    EXPECT_EQ(keep("sk-wrong-0123456789"), "OpenAI didn't accept the key: Incorrect API key: …");
    EXPECT_EQ(keep(" \n"), "");
    EXPECT_FALSE(keys.has("openai"));
    EXPECT_EQ(keep(" sk-right-0123456789\n"), "");
    EXPECT_NE(keep("sk-wrong-0123456789"), ""); // the good one stays
    EXPECT_EQ(keys.glimpse("OPENAI"), (KeyGlimpse{"sk-r", "789"}));
    EXPECT_EQ(changed, QStringList{"OpenAI"});

    EXPECT_EQ(store->key("openai"), "sk-right-0123456789");
    EXPECT_EQ(filesWith("-0123456789", QDir::homePath()), QStringList());
    const VendorKeys later(store);
    EXPECT_TRUE(eventually([&] { return later.has("OpenAI"); }));

    EXPECT_EQ(keys.modelsAdded("OpenAI"), 1);
    EXPECT_EQ(troubleOf([&](const VendorKeys::Done &done) { keys.remove("OpenAI", done); }), "");
    EXPECT_FALSE(keys.has("openai"));
    EXPECT_EQ(store->key("openai"), std::nullopt);
    EXPECT_EQ(AddedModels::saved(models).size(), 1);
}
