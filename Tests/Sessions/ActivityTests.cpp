#include "Sessions.h"
#include "Sessions/AllChats/Activity.h"
#include "Sessions/Groups/TeamChats.h"

using Activities = Sessions;

TEST_F(Activities, AreGatheredFromAllThatSomebodyDid)
{
    const std::shared_ptr<Session> session = begin();
    session->send({"run one"}, ignore);
    mainChat()->send({"run two"}, ignore);
    const Team team = within([&] { return Teams::create({.name = "Makers", .handle = "makers"}, Teams::folder()); });
    const auto step = [](const QString &text, int second) {
        return ChatRecord::Entry{.kind = ChatRecord::Entry::Kind::Tool,
            .text = text,
            .at = QDateTime(QDate(2026, 3, 1), QTime(9, 0, second), Qt::UTC),
            .tool = "Read"};
    };
    const QString folder = team.file.section('/', 0, -2);
    ChatRecord{folder + "/chat/seats/ada/record"}.add({step("first", 1), step("third", 3)});
    ChatRecord{folder + "/chats/c1/seats/ada/record"}.add({step("second", 2)});
    TeamChats::keep({}, folder + "/chats/c1");

    const auto told = [](const QList<ToolStep> &steps) {
        QStringList told;
        for (const ToolStep &step : steps)
            told.append(step.name + ' ' + step.summary + ' ' + *step.session);
        return told;
    };
    within([&] {
        const QStringList adas = told(Activity::ofAgent(ada, {}, 9, SessionStore()));
        EXPECT_EQ(QSet<QString>(adas.begin(), adas.end()), (QSet<QString>{"Terminal Done main", "Terminal Done " + session->id}));
        EXPECT_EQ(Activity::ofWorkspace(place, QSet<QString>{"Terminal"}, 9).size(), 2);
        EXPECT_TRUE(Activity::ofAgent(ada, QSet<QString>{"Read"}, 9, SessionStore()).isEmpty());
    });
    EXPECT_EQ(told(Activity::ofTeam(team, {}, 2)), (QStringList{"Read third main", "Read second c1"}));

    const Project sea{.handle = "sea", .file = place.folder + "/projects/sea/PROJECT.md"};
    ChatRecord{place.folder + "/projects/sea/chat/seats/ada/record"}.add({step("look", 4), step("dive", 4)});
    const QList<ToolStep> dives = within([&] { return Activity::ofProject(sea, {}, 9, SessionStore()); });
    ASSERT_EQ(dives.size(), 2);
    EXPECT_EQ(dives[0].summary, "dive"); // the latest of one second
}
