#include "Sessions/Groups/TeamChats.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Sessions.h"
#include "Shared/Chats/ActiveChats.h"

using ActiveChatsTest = Sessions;

TEST_F(ActiveChatsTest, AreThoseOfTheLastHour)
{
    const QDateTime now = QDateTime::fromSecsSinceEpoch(QDateTime::currentSecsSinceEpoch(), Qt::UTC);
    const auto save = [&](const SessionStore &store, const QString &id, const QString &agent, int minutes) {
        Files::makeFolder(store.folder);
        store.save({.info = {.id = id,
                        .title = id,
                        .agent = agent,
                        .providerName = "local",
                        .model = agent.isEmpty() ? "placeholder" : "unheard-of",
                        .created = now,
                        .updated = now.addSecs(-60 * minutes)}});
    };
    const SessionStore store = within([] { return SessionStore(); });
    save(store, "one", "ada", 60);
    save(store, "two", "", 50);
    save(store, "three", "gone", 40);
    save(store, "old", "ada", 61);
    save(SessionStore(within([&] { return MainChats::folder(ada); })), MainChats::id, "ada", 40);

    const Team design = within([] { return Teams::create({.name = "Design", .handle = "design"}, Teams::folder()); });
    const auto speak = [&](const QString &id, const QString &title, int minutes) {
        TeamChats::keep({.title = title, .updated = now.addSecs(-60 * minutes), .count = 1}, TeamChats::folder(id, design));
    };
    speak(TeamChats::mainID, "", 30);
    speak("logo", "The logo", 40);
    speak("old", "Old", 70);

    QStringList shown;
    for (const ActiveChat &chat : within([&] { return ActiveChats::gather(now, std::chrono::hours(1)); }))
        shown.append(chat.id + ' ' + chat.title + " with " + chat.with);
    EXPECT_EQ(shown,
        (QStringList{"team/design Main Chat with the Design team", "session/three three with @gone", "main/ada Main Chat with Ada",
            "team/design/logo The logo with the Design team", "session/two two with " + Local::placeholder().name,
            "session/one one with Ada"}));
    const Workspace workspace = within([] { return Workspaces::current(); });
    ActiveChats chats(workspace);
    chats.refresh();
    EXPECT_TRUE(eventually([&] { return chats.chats()->rowCount() > 0; }));
    EXPECT_EQ(chats.agents(), 1);
}
