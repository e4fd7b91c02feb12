#include "Platform/Files.h"
#include "Records/Spending.h"
#include "Records/UsageRecord.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

static const QDateTime noon(QDate(2026, 3, 14), QTime(12, 0), Qt::UTC);

TEST(UsageRecord, KeepsEachCallAsALineOfAFixedForm)
{
    const QTemporaryDir folder;
    const UsageRecord record{folder.filePath("new/usage.jsonl")};
    const UsageEntry entry{.at = noon, .kind = "turn", .model = "google/gemini", .agent = "ada", .usage = {10, 4, 3}, .cost = 0.000001};
    record.add(entry);
    EXPECT_EQ(Files::read(record.file),
        QByteArray(R"({"agent":"ada","at":"2026-03-14T12:00:00Z","cachedInput":4,"cost":0.000001,"input":10,"kind":"turn",)"
                   R"("model":"google\/gemini","output":3})"
                   "\n"));
    EXPECT_EQ(record.entries(), QList{entry});
}

TEST(UsageRecord, CountsByTheUsersOwnDayAndByProject)
{
    const QTemporaryDir folder;
    const UsageRecord record{folder.filePath("usage.jsonl")};
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Asia/Tokyo"); // nine hours ahead
    record.add({.at = noon, .kind = "turn", .project = "cafe", .cost = 1});
    record.add({.at = noon.addSecs(4 * 3600), .kind = "turn", .project = "cafe", .cost = 2});
    record.add({.at = noon.addSecs(5 * 3600), .kind = "turn", .cost = 4});
    const auto days = record.totals(UsageRecord::Grouping::Day), projects = record.totals(UsageRecord::Grouping::Project);
    zone.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", zone);
    ASSERT_EQ(days.size(), 2);
    EXPECT_EQ(days[0].first, "2026-03-15");
    EXPECT_EQ(days[0].second.cost, 6);
    ASSERT_EQ(projects.size(), 1);
    EXPECT_EQ(projects[0].first, "cafe");
    EXPECT_EQ(projects[0].second.cost, 3);
}

TEST(UsageRecord, ReadsOnWhereItStoppedUnlessTheFileWasChanged)
{
    const QTemporaryDir folder;
    const UsageRecord record{folder.filePath("usage.jsonl")};
    const auto add = [&](const QString &session, double cost) {
        record.add({.at = noon, .kind = "turn", .session = session, .cost = cost});
    };
    add("a", 1);
    add("b", 2);
    EXPECT_EQ(record.total().count, 2);
    Files::append(record.file, "not JSON");
    add("a", 4);
    EXPECT_EQ(record.total().cost, 7);
    const auto bySession = record.totals(UsageRecord::Grouping::Session);
    ASSERT_EQ(bySession.size(), 2);
    EXPECT_EQ(bySession[0].first, "a");
    EXPECT_EQ(record.totals(UsageRecord::Grouping::Agent)[0].first, "plain");
    EXPECT_EQ(record.entries(noon.addSecs(1)).size(), 0);

    QByteArray changed = *Files::read(record.file);
    Files::write(record.file, changed.replace("\"cost\":1", "\"cost\":10"));
    EXPECT_EQ(record.total().cost, 16);
}

TEST(Spending, RefusesWhatPassesTheLimitAndNeverLosesIt)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("spending.json");
    Files::write(file, R"({"limits": {"lyria": 5}, "spent": {"lyria": 4.92}})");
    Spending::add({.at = noon, .kind = "music", .model = "lyria", .cost = 0.04}, file);
    EXPECT_EQ(Files::read(file), QByteArray("{\n  \"limits\": {\n    \"lyria\": 5.0\n  },\n  \"spent\": {\n    \"lyria\": 4.96\n  }\n}\n"));
    EXPECT_EQ(Spending::refusal(0.04, "lyria", file), std::nullopt);
    EXPECT_TRUE(
        Spending::refusal(0.08, "lyria", file)
            ->startsWith("This would cost about $0.08, and $4.96 of the $5.00 the user allows for lyria is spent. It wasn't made."));
    EXPECT_EQ(UsageRecord{folder.filePath("usage.jsonl")}.total().cost, 0.04);

    Files::write(file, "{\"limits\": {\"lyria\": 5},}");
    Spending::add({.at = noon, .kind = "music", .model = "lyria", .cost = 1}, file);
    EXPECT_EQ(Files::read(file), QByteArray("{\"limits\": {\"lyria\": 5},}"));
}
