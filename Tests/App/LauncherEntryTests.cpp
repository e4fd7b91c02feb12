#include "App/LauncherEntry.h"

#include <QFile>
#include <gtest/gtest.h>

TEST(LauncherEntry, IsLeftToTheProgramThatItLeadsTo)
{
    const QString other = "/bin/sh", gone = "/opt/100% \\gone/pellar";
    ASSERT_TRUE(QFile::exists(other));
    struct Case {
        QString entry;
        bool isRelease;
        bool isOurs;
    };
    const QList<Case> cases{
        {"", false, true},
        {LauncherEntry::text("/here/pellar", "", false), false, true},
        {LauncherEntry::text(gone, "", true), false, true},
        {LauncherEntry::text(other, "", false), false, false},
        {LauncherEntry::text(other, "", false), true, true},
        {LauncherEntry::text(other, "", true), true, false},
    };
    for (const auto &[entry, isRelease, isOurs] : cases)
        EXPECT_EQ(LauncherEntry::isOurs(entry, "/here/pellar", isRelease), isOurs) << qPrintable(entry) << isRelease;
    EXPECT_TRUE(LauncherEntry::isOurs(LauncherEntry::text(gone, "", true), gone, false));
}
