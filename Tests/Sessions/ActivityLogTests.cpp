#include "Platform/Files.h"
#include "Sessions/Saved/ActivityLog.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ActivityLog, GivesTheLatestCallsThatSucceeded)
{
    const QTemporaryDir folder;
    const ActivityLog log{folder.filePath("logs")};
    const auto add = [&](const QString &tool, bool succeeded) { log.add("tool", "s1", {{"tool", tool}, {"succeeded", succeeded}}); };
    const auto latest = [&](const std::optional<QSet<QString>> &tools, qint64 limit) {
        QStringList names;
        for (const ToolStep &step : log.steps(tools, limit))
            names.append(step.name);
        return names;
    };
    add("Read", true);
    add("Write", false);
    add("Terminal", true);
    log.add("prompt", "s1", {{"text", R"("event":"tool")"}});
    Files::append(log.folder + "/1999-12-31.jsonl",
        R"({"event":"tool","session":"old","succeeded":true,"time":"1999-12-31T23:59:59Z","tool":"Read"})");
    EXPECT_EQ(latest({}, 100), (QStringList{"Terminal", "Read", "Read"}));
    add("Edit", true); // to a file that was read already
    EXPECT_EQ(latest({}, 2), (QStringList{"Edit", "Terminal"}));
    EXPECT_EQ(latest(QSet<QString>{"Read"}, 100), (QStringList{"Read", "Read"}));
    EXPECT_EQ(log.steps({}, 4)[3].session, "old");
}
