#include "Chat/Chats.h"
#include "Manager/ManagerRead.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/SavedSession.h"
#include "Wait.h"

class ManagerReadTest : public Chats {
protected:
    ManagerRead read()
    {
        return within([] { return ManagerRead::read(QDateTime::currentDateTimeUtc()); });
    }
};

TEST_F(ManagerReadTest, KnowsWhatRunsAndWhatIsGone)
{
    const std::shared_ptr<Session> run = begin(); // as a routine's, which no window shows
    std::atomic<bool> hasBegun = false;
    const Task turn([&] { within([&] { run->send({"slow"}, [&](const AgentEvent &) { hasBegun = true; }); }); });
    ASSERT_TRUE(eventually([&] { return hasBegun.load(); }));
    within([&] {
        for (const QString &chat : {run->id, QString("gone")})
            SessionStore().log().add("tool", chat, {{"tool", "Write"}, {"succeeded", true}, {"input", "notes.md"}});
    });
    const ManagerRead now = read();
    EXPECT_EQ(now.inTurn, QSet<QString>{"session/" + run->id});
    ASSERT_EQ(now.steps.size(), 2);
    QStringList sessions;
    for (const ToolStep &step : now.steps)
        sessions.append(step.session.value_or("none"));
    EXPECT_EQ(QSet<QString>(sessions.begin(), sessions.end()), (QSet<QString>{run->id, "none"}));
}

TEST_F(ManagerReadTest, SeesAtOnceWhatHasChanged)
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const auto shown = [&] {
        const ManagerRead read = this->read();
        QStringList shown{QString::number(read.spending[ManagerPeriod::All].cost)};
        for (const ActiveChat &chat : read.chats)
            shown.append(chat.title);
        for (const ToolStep &step : read.steps)
            shown.append(step.session.value_or("none"));
        return shown;
    };
    within([&] {
        UsageRecord::current().add({.at = now, .cost = 1});
        SessionStore().save(
            {.info = {.id = "a", .title = "Plan 1", .providerName = "local", .model = "x", .created = now, .updated = now}});
        SessionStore().log().add("tool", "a", {{"tool", "Write"}, {"succeeded", true}});
    });
    EXPECT_EQ(shown(), (QStringList{"1", "Plan 1", "a"}));
    within([&] {
        UsageRecord::current().add({.at = now, .cost = 2});
        SessionStore().rename("a", "Plan 2");
    });
    EXPECT_EQ(shown(), (QStringList{"3", "Plan 2", "a"}));
    within([] { SessionStore().remove("a"); });
    EXPECT_EQ(shown(), (QStringList{"3", "none"}));
}
