#include "Failing.h"
#include "FolderTest.h"
#include "Formats/Git.h"
#include "Knowledge/KnowledgeMaking.h"
#include "Library/Bundles/PrivateFiles.h"
#include "Screen.h"

#include <QFile>

class PrivateFilesTest : public FolderTest { };

// As many editors save a file: a new one takes its place.
TEST_F(PrivateFilesTest, ComeBackAsTheyWereSavedLast)
{
    const Workspace workspace{.handle = "shop", .folder = folder.path()};
    const KnowledgeBundle notes = Workspaces::within(workspace, [] { return Knowledge::create("Notes", "", {}, "ada/model"); });
    const QString debts = notes.folder + "/private/debts.md";
    const auto git = [&](const QString &arguments) {
        Git::run(QStringList{"-c", "user.name=Bo", "-c", "user.email=bo@localhost"} + arguments.split(' '), notes.folder);
    };
    write("knowledge/notes/private/debts.md", "Owes 400");
    git("add -A");
    git("commit -q -m Mine");
    git("branch early");
    write("knowledge/notes/.gitignore", "private/\n");
    git("rm -q -r --cached private");
    git("add -A");
    git("commit -q -m Private");

    const PrivateFiles files(workspace);
    const auto isKept = [&] {
        return Files::textIfReadable(notes.folder + "/.git/spared/private/debts.md") == Files::textIfReadable(debts);
    };
    ASSERT_TRUE(eventually(isKept));
    Files::write(debts, "Owes 500");
    ASSERT_TRUE(eventually(isKept));
    git("checkout -q early");
    EXPECT_EQ(Files::textIfReadable(debts), "Owes 400");
    git("checkout -q -");
    EXPECT_TRUE(eventually([&] { return Files::textIfReadable(debts) == "Owes 500"; }));
}
