#include "FolderTest.h"
#include "Platform/Programs/Opening.h"

using OpeningTest = FolderTest;

TEST_F(OpeningTest, ShowsWhatWouldRun)
{
    const std::tuple<const char *, QByteArray, bool> cases[]{
        {"letter.txt", "Dear Ada", false},
        {"page.html", "<html></html>", false},
        {"table.csv", "a,b", false},
        {"paper.pdf", "%PDF-1.4", false},
        {"data.json", "{}", false},
        {"start.sh", "echo", true},
        {"letter", "#!/bin/sh\necho", true},
        {"menu.desktop", "[Desktop Entry]\nExec=sh", true},
        {"tool.jar", "PK", true},
        {"tool.EXE", "MZ", true},
    };
    for (const auto &[name, contents, runs] : cases) {
        write(name, contents);
        EXPECT_EQ(Opening::runs(folder.filePath(name)), runs) << name;
    }
    QFile::setPermissions(folder.filePath("letter.txt"), QFile::ReadOwner | QFile::ExeOwner);
    EXPECT_TRUE(Opening::runs(folder.filePath("letter.txt")));
    EXPECT_FALSE(Opening::runs(folder.path()));
}
