#include "Connectors/MCP/MCP.h"
#include "Platform/DataFolder.h"
#include "Platform/Preferences.h"
#include "Platform/RunningWork.h"
#include "Platform/Task.h"
#include "Shared/Workspaces/WorkspaceChanges.h"
#include "Shared/Workspaces/WorkspaceSwitch.h"
#include "Themes/ThemeChoice.h"
#include "Wait.h"

#include <QDir>
#include <gtest/gtest.h>

static QString removed(const Workspace &workspace, WorkspaceSwitch &workspaces)
{
    workspaces.remove(workspace);
    EXPECT_TRUE(eventually([&] { return workspaces.leaving().isEmpty(); }));
    return workspaces.trouble();
}

TEST(WorkspaceSwitch, EndsTheWorkInAWorkspaceBeforeItGoes)
{
    const QString data = DataFolder::path();
    const Workspace studio = Workspaces::create("Studio", "studio", "", "", data);
    WorkspaceSwitch workspaces(data);
    workspaces.makeCurrent(studio);
    ThemeChoice::shared().setName("Forest");
    QStringList forgotten;
    const QObject listener;
    QObject::connect(
        &WorkspaceChanges::shared(), &WorkspaceChanges::removed, &listener, [&](const QString &handle) { forgotten += handle; });

    const auto keys = std::make_shared<MemoryKeys>(QMap<QString, QString>{{"mcp.tracker.KEY", "secret"}});
    MCP::useSecrets([&](const Workspace &) { return Keys{{keys}}; });
    Channel<bool> started;
    bool hadFolder = false;
    Task turn([&] {
        RunningWork::run(studio.folder, [&] {
            started.send(true);
            EXPECT_THROW(Channel<int>().receive(), Cancelled);
            hadFolder = QDir(studio.folder).exists();
        });
    });
    started.receive();
    EXPECT_EQ(removed(workspaces.all()->rows().first(), workspaces), "The default workspace can't be deleted.");
    EXPECT_EQ(removed(studio, workspaces), "");
    turn.get();
    EXPECT_TRUE(hadFolder);
    EXPECT_FALSE(QDir(studio.folder).exists());
    EXPECT_EQ(workspaces.current().handle, "default");
    EXPECT_EQ(Workspaces::lastUsed(data).handle, "default");
    EXPECT_EQ(Preferences::shared().keys().filter("studio"), QStringList());
    EXPECT_EQ(forgotten, QStringList{"studio"});
    EXPECT_EQ(keys->names(), QStringList());
    MCP::useSecrets({});
}
