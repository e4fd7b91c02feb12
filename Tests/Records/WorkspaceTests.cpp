#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Task.h"
#include "Records/Workspace.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

static QStringList handles(const QList<Workspace> &workspaces)
{
    QStringList handles;
    for (const Workspace &workspace : workspaces)
        handles.append(workspace.handle);
    return handles;
}

TEST(Workspaces, ReadsOnlyFoldersThatAreWorkspaces)
{
    const QTemporaryDir data;
    for (const char *name : {"b-2", "a", "default", "My Space", "a--b", ".hidden"})
        Files::makeFolder(data.filePath("workspaces/") + name);
    Files::write(data.filePath("workspaces/x"), "");
    Files::write(data.filePath("workspaces/a/WORKSPACE.md"),
        "---\ndescription: Plans\nconnectors: Calendar, GitHub\n---\nWrite short.<!-- hint\n -->\n");
    const QList<Workspace> found = Workspaces::discover(data.path());
    EXPECT_EQ(handles(found), (QStringList{"default", "a", "b-2"}));
    EXPECT_EQ(found[0].name, "Default");
    EXPECT_EQ(found[1].name, "a");
    EXPECT_EQ(found[1].brief, "Write short.");
    EXPECT_EQ(found[1].connectors, (QStringList{"calendar", "github"}));
}

TEST(Workspaces, AllowNothingBecauseTheirRecordIsBroken)
{
    const QTemporaryDir data;
    EXPECT_EQ(Workspaces::read(data.path(), "default").connectors, std::nullopt);
    for (const QByteArray &record : {QByteArray("---\nname: B\xfcro\nconnectors: notes\n---\nNever mail anybody."),
             QByteArray("---\nname: Office\nconnect"), QByteArray(40, '\0')}) {
        Files::write(data.filePath("WORKSPACE.md"), record);
        const Workspace broken = Workspaces::read(data.path(), "default");
        EXPECT_EQ(broken.connectors, QStringList());
        EXPECT_TRUE(broken.brief.endsWith("Tell the user.")) << qPrintable(broken.brief);
    }
    for (const char *record : {"", "Notes", "-----\nNotes\n-----"}) { // which set nothing
        Files::write(data.filePath("WORKSPACE.md"), record);
        EXPECT_EQ(Workspaces::read(data.path(), "default").connectors, std::nullopt) << record;
    }
}

TEST(Workspaces, WritesOneLineValuesAsOneLine)
{
    const QTemporaryDir data;
    const Workspace made = Workspaces::create("Team", "team", "About\nsymbol: star\n---\nus", "", data.path());
    EXPECT_EQ(made.description, "About symbol: star --- us");
    EXPECT_EQ(made.symbol, "");
    EXPECT_EQ(made.brief, "");
    EXPECT_EQ(Workspaces::setSymbol(made, "star").symbol, "star");
    EXPECT_EQ(Workspaces::rename(made, " Plans \t").name, "Plans");
    EXPECT_EQ(Workspaces::read(made.folder, "team").description, made.description);
    EXPECT_THROW(Workspaces::rename(made, "  "), Failure);
    for (const char *handle : {"team", "default", "Default", "a_b"})
        EXPECT_THROW(Workspaces::create("Again", handle, "", "", data.path()), Failure) << handle;
}

TEST(DataFolder, TakesOverWhatOlderVersionsKeptElsewhere)
{
    const QTemporaryDir data;
    Files::makeFolder(data.filePath("skills/letters"));
    Files::write(data.filePath("mcp.json"), "old");
    Files::makeFolder(data.filePath("extensions"));
    Files::write(data.filePath("extensions/mcp.json"), "new");
    DataFolder::takeOver(data.path());
    EXPECT_TRUE(QFile::exists(data.filePath("extensions/skills/letters")));
    EXPECT_EQ(Files::read(data.filePath("extensions/mcp.json")), "new");
}

TEST(Workspaces, OpensTheOneUsedLast)
{
    const QTemporaryDir data;
    const Workspace team = Workspaces::create("Team", "team-x", "", "", data.path());
    Workspaces::remember(Workspaces::read(data.path(), "default"), data.path());
    EXPECT_FALSE(QFile::exists(Workspaces::lastUsedFile(data.path())));
    Files::write(Workspaces::lastUsedFile(data.path()), "  Team-X\n");
    EXPECT_EQ(Workspaces::lastUsed(data.path()), team);
    Files::write(Workspaces::lastUsedFile(data.path()), "gone");
    EXPECT_TRUE(Workspaces::lastUsed(data.path()).isDefault());
}

TEST(Workspaces, CarriesTheBoundOneIntoTheWorkThatStartsThere)
{
    const Workspace shown = Workspaces::shown();
    Workspace bound = shown;
    bound.handle = "elsewhere";
    Workspaces::within(bound, [&] {
        EXPECT_EQ(Task([] { return Workspaces::current().handle; }).get(), "elsewhere");
        EXPECT_EQ(Workspaces::shown(), shown);
    });
    EXPECT_EQ(Workspaces::current(), shown);
}

TEST(Workspaces, StayDeleted)
{
    const QString data = DataFolder::path();
    const Workspace team = Workspaces::create("Team", "short-lived", "", "", data);
    Files::makeFolder(team.files());
    Workspaces::open(team, false, data);
    Workspaces::remove(team, data);
    EXPECT_TRUE(Workspaces::shown().isDefault());
    EXPECT_THROW(Files::makeFolder(team.files()), Failure);
    EXPECT_THROW(Workspaces::rename(team, "Back"), Failure);
    EXPECT_FALSE(QFile::exists(team.folder));
    EXPECT_THROW(Workspaces::remove(Workspaces::shown(), data), Failure);
}

TEST(WorkspaceFence, KeepsOutOfOtherWorkspaces)
{
    const WorkspaceFence plain{"/d", "/d"}, named{"/d", "/d/workspaces/a"};
    struct Case {
        const char *path;
        bool fromDefault;
        bool fromNamed;
    };
    for (const auto &[path, fromDefault, fromNamed] : {
             Case{"/d", false, true},
             Case{"/d/agents/x", false, true},
             Case{"/d/workspaces", true, true},
             Case{"/d/workspaces/a", true, false},
             Case{"/d/workspaces/a/f", true, false},
             Case{"/d/workspaces/ab", true, true},
             Case{"/d/workspacesX", false, true},
             Case{"/e/x", false, false},
         }) {
        EXPECT_EQ(plain.keepsOut(path), fromDefault) << path;
        EXPECT_EQ(named.keepsOut(path), fromNamed) << path;
    }
}

TEST(WorkspaceFence, FindsOtherWorkspacesInACommand)
{
    const QString home = Files::resolved(QDir::homePath());
    const WorkspaceFence fence{home + "/my data", home + "/my data/workspaces/a"};
    for (const QString &command : {
             "ls '" + home + "/my data/workspaces/b'",
             "ls " + home + "/my\\ data/workspaces/a/../b",
             QString("cat \"${HOME}/my data/workspaces/b/x\""),
             QString("pwd; cat ~/my\\ data/last|wc"),
         })
        EXPECT_TRUE(fence.isNamed(command)) << qPrintable(command);
    for (const QString &command : {
             "ls " + home + "/my\\ data/workspaces/a\npwd",
             QString("cat $HOME/other/workspaces/b"),
         })
        EXPECT_FALSE(fence.isNamed(command)) << qPrintable(command);
}
