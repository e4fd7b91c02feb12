#include "Chat/ChatContents.h"
#include "Platform/Preferences.h"
#include "Sessions/Sessions.h"

#include <QTest>

// Chats of an agent that talks with the placeholder. Another model's key can be turned down.
class ConversationTest : public Sessions {
protected:
    ConversationTest()
    {
        AddedModels::add({.provider = "local", .id = "placeholder", .name = "Placeholder", .quality = ModelQuality::Standard}, models);
        EXPECT_TRUE(QTest::qWaitFor([&] { return ring.has("openai"); }));
    }
    ~ConversationTest() override { Preferences::shared().remove("keysPretendedInTrouble"); }

    std::unique_ptr<Conversation> chat(const Conversation::Kind &kind)
    {
        return within([&] { return std::make_unique<Conversation>(kind, Keys{{store}}, health); });
    }
    std::unique_ptr<Conversation> chat()
    {
        return chat(NewAgentChat{.agent = ada, .store = within([] { return SessionStore(); })});
    }

    static bool rests(const Conversation &chat)
    {
        return QTest::qWaitFor([&] { return !chat.isBusy(); }, 20000);
    }
    static QStringList lines(Conversation &chat)
    {
        QStringList lines;
        for (const ChatLine &line : chat.lines()->rows()) {
            const auto *entry = std::get_if<ChatEntry>(&line.shown);
            lines.append(entry ? entry->text : '[' + std::get<ChatActivity>(line.shown).detail() + ']');
        }
        return lines;
    }

    const std::shared_ptr<KeyStore> store = std::make_shared<MemoryKeys>(QMap<QString, QString>{{"openai", "first"}});
    const QString models = workspace.filePath("models.json");
    KeyRing ring{store, {}, models};
    KeyHealth health{ring, models, workspace.filePath("standins.json")};
};

TEST_F(ConversationTest, IsHeldStoppedAndReopened)
{
    const auto first = chat();
    EXPECT_EQ(first->name(), "New chat");
    EXPECT_EQ(first->place(), InboxPlace());
    first->send("\nPlease run make");
    EXPECT_TRUE(first->isBusy());
    EXPECT_EQ(lines(*first), QStringList("\nPlease run make")); // before there is a session
    first->send("Too early");
    ASSERT_TRUE(rests(*first));
    EXPECT_EQ(lines(*first), QStringList({"\nPlease run make", "[1 step]", "The tool answered: done"}));
    EXPECT_EQ(first->name(), "Please run make");
    EXPECT_EQ(first->place().kind, InboxPlace::Kind::Session);

    first->send("slow");
    EXPECT_TRUE(QTest::qWaitFor([&] { return lines(*first).size() == 5; }));
    first->stop();
    ASSERT_TRUE(rests(*first));
    EXPECT_EQ(first->unsent(), "slow");
    EXPECT_TRUE(first->failure().isEmpty());
    first->send("think");
    EXPECT_TRUE(QTest::qWaitFor([&] { return first->workingNote().startsWith("The user wants to see"); }));
    ASSERT_TRUE(rests(*first));

    const auto later = chat(SavedChat{
        .info = *within([&] { return SessionStore().info(first->live()->id()); }), .store = within([] { return SessionStore(); })});
    EXPECT_EQ(later->workingNote(), "Opening…");
    ASSERT_TRUE(rests(*later));
    EXPECT_EQ(lines(*later), QStringList({"Please run make", "[1 step]", "The tool answered: done", "think", lines(*first).last()}));
    EXPECT_EQ(later->place(), first->place());
}
