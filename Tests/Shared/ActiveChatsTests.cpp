#include "Sessions/Sessions.h"
#include "Shared/ActiveChats.h"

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

    QStringList shown;
    for (const ActiveChat &chat : within([&] { return ActiveChats::gather(now, std::chrono::hours(1)); }))
        shown.append(chat.id + ' ' + chat.title + " with " + chat.with);
    EXPECT_EQ(shown,
        (QStringList{"session/three three with @gone", "main/ada Main Chat with Ada", "session/two two with " + Local::placeholder().name,
            "session/one one with Ada"}));
}
