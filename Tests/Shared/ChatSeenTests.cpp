#include "FolderTest.h"
#include "Platform/Json.h"
#include "Shared/Chats/ChatSeen.h"
#include "Shared/Chats/InboxPlace.h"

#include <QDir>

TEST(InboxPlace, IsKeptInOneFormAndHasOneID)
{
    using Kind = InboxPlace::Kind;
    const struct {
        InboxPlace place;
        QByteArray json;
        QString id;
    } cases[] = {
        {{Kind::AgentMain, "ada"}, R"({"agentMain":{"_0":"ada"}})", "main/ada"},
        {{Kind::TeamChat, "writers", "7"}, R"({"teamChat":{"_0":"writers","_1":"7"}})", "team/writers/7"},
        {{Kind::ProjectMain, "cafe"}, R"({"projectMain":{"_0":"cafe"}})", "project/cafe"},
        {{Kind::Session, "ab12"}, R"({"session":{"_0":"ab12"}})", "session/ab12"},
        {{}, R"({"nowhere":{}})", ""},
    };
    for (const auto &[place, json, id] : cases) {
        EXPECT_EQ(JsonText::compact(place.json()), json);
        EXPECT_EQ(InboxPlace::read(*JsonText::read(json)), place);
        EXPECT_EQ(place.chatID(), id);
    }
    for (const char *wrong : {"{}", R"({"session":{}})", R"({"nowhere":{},"session":{"_0":"a"}})", R"({"teamChat":{"_0":"a"}})", "[]"})
        EXPECT_EQ(InboxPlace::read(*JsonText::read(wrong)), std::nullopt) << wrong;
}

class ChatSeenTest : public FolderTest {
protected:
    QStringList files() const { return QDir(folder.path()).entryList(QDir::Files, QDir::Name); }

    const Workspace workspace{.handle = "shop", .folder = folder.path()};
    const QDateTime morning = QDateTime::fromString("2026-03-01T09:30:00Z", Qt::ISODate);
};

TEST_F(ChatSeenTest, RemembersWhenEachChatWasLookedAt)
{
    ChatSeen().look("main/ada", workspace, morning.addMSecs(700));
    const ChatSeen::Kept kept = ChatSeen().kept(workspace, morning.addDays(1));
    EXPECT_EQ(kept, (ChatSeen::Kept{morning, {{"main/ada", morning}}}));
    EXPECT_EQ(*Files::read(folder.filePath("comms.json")),
        "{\n  \"seen\" : {\n    \"main\\/ada\" : \"2026-03-01T09:30:00Z\"\n  },\n  \"since\" : \"2026-03-01T09:30:00Z\"\n}");
}

TEST_F(ChatSeenTest, KeepsAFileThatItDoesNotUnderstand)
{
    write("comms.json", "{\"seen\": {}}");
    EXPECT_EQ(ChatSeen().kept(workspace, morning).since, morning);
    EXPECT_EQ(files(), QStringList({"comms.json", "comms.json.unreadable"}));
    EXPECT_EQ(*Files::read(folder.filePath("comms.json.unreadable")), "{\"seen\": {}}");
}

TEST_F(ChatSeenTest, WritesNothingForADeletedWorkspace)
{
    const QString gone = folder.filePath("gone");
    ChatSeen().look("main/ada", {.handle = "gone", .folder = gone}, morning);
    EXPECT_FALSE(QFileInfo::exists(gone));
}

TEST_F(ChatSeenTest, CountsTheViewsThatShowAChat)
{
    ChatSeen seen;
    seen.watch("main/ada", workspace, true);
    seen.watch("main/ada", workspace, true);
    seen.watch("main/ada", workspace, false);
    EXPECT_TRUE(seen.isWatched("main/ada", workspace));
    EXPECT_FALSE(seen.isWatched("main/ada", {.handle = "other"}));
    seen.watch("main/ada", workspace, false);
    EXPECT_FALSE(seen.isWatched("main/ada", workspace));
}
