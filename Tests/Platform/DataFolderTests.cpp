#include "OrdinaryUser.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Trouble.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(DataFolder, IsNoNewOneWhenItCannotBeOpened)
{
    const QTemporaryDir place;
    const QString own = place.filePath("own"), data = own + "/workspace";
    const auto trouble = [&] {
        QString trouble;
        asOrdinaryUser([&] { trouble = troubleWith([&] { DataFolder::check(data); }); });
        return trouble;
    };
    EXPECT_EQ(trouble(), ""); // it will be made
    QFile::link(place.filePath("disk"), own);
    EXPECT_EQ(trouble(), "Your chats and files are in " + own + ", which can't be opened: No such file or directory.");
    Files::makeFolder(place.filePath("disk/workspace"));
    QFile::setPermissions(own, QFile::ExeOwner | QFile::ExeUser | QFile::ExeOther);
    EXPECT_EQ(trouble(), "");
    QFile::setPermissions(data, {});
    EXPECT_EQ(trouble(), "Your chats and files are in " + data + ", which can't be opened: Permission denied.");
}
