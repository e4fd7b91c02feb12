#include "Connectors/MCP/MCP.h"
#include "FolderTest.h"
#include "Library/Toolbox.h"
#include "Screen.h"

#include <QDir>

class ToolboxTest : public FolderTest { };

TEST_F(ToolboxTest, OpensWhatIsNamedElsewhereAndClosesWhatIsGone)
{
    write("knowledge/cats/bundle.json", R"({"title":"Cats"})");
    const Workspace workspace{.handle = "shop", .folder = folder.path()};
    Toolbox toolbox(workspace);
    toolbox.showBundle("cats");
    ASSERT_TRUE(eventually([&] { return toolbox.bundle() != nullptr; }));
    EXPECT_EQ(toolbox.page(), Toolbox::Knowledge);
    toolbox.knowledge()->refresh();
    ASSERT_TRUE(eventually([&] { return toolbox.knowledge()->isRead(); }));
    const BundleReader *reader = toolbox.bundle();
    toolbox.open(toolbox.knowledge()->bundles().first());
    EXPECT_EQ(toolbox.bundle(), reader); // it stays as it is

    QDir(folder.filePath("knowledge/cats")).removeRecursively();
    toolbox.knowledge()->refresh();
    EXPECT_TRUE(eventually([&] { return toolbox.bundle() == nullptr; }));

    ASSERT_TRUE(eventually([&] { return !toolbox.plugins()->items().isEmpty(); }));
    const PluginItem skill = toolbox.plugins()->items().first();
    toolbox.set_kind(skill.kind);
    toolbox.toggle(skill.name);
    EXPECT_EQ(toolbox.plugin(), skill);
    toolbox.toggle(skill.name);
    EXPECT_FALSE(toolbox.plugin());
}

TEST_F(ToolboxTest, ShowsThePageOfAPlugin)
{
    Toolbox toolbox({.handle = "shop", .folder = folder.path()});
    ASSERT_TRUE(eventually([&] { return !toolbox.plugins()->items().isEmpty(); }));
    const PluginItem plugin = toolbox.plugins()->items().first();
    Screen screen("Library/ToolsView", {{"toolbox", QVariant::fromValue(&toolbox)}}, {610, 600});
    EXPECT_TRUE(screen.named("Tools"));
    toolbox.set_kind(plugin.kind);
    toolbox.choose(plugin.name);
    EXPECT_TRUE(screen.named(plugin.description));
    EXPECT_FALSE(screen.named("Tools"));
    screen.press("Close " + plugin.title);
    EXPECT_TRUE(screen.named("Tools"));
}

TEST_F(ToolboxTest, TakesTheSecretsOfAServer)
{
    const auto keys = std::make_shared<MemoryKeys>();
    MCP::useSecrets([&](const Workspace &) { return Keys{{keys}}; });
    write("extensions/mcp.json", R"({"mcpServers": {"tracker": {"url": "https://a.test", "headers": {"A": "", "B": "plain", "C": ""}}}})");
    Toolbox toolbox({.handle = "shop", .folder = folder.path()});
    ASSERT_TRUE(eventually([&] { return !toolbox.plugins()->items().isEmpty(); }));
    Screen screen("Library/ToolsView", {{"toolbox", QVariant::fromValue(&toolbox)}}, {610, 600});
    toolbox.set_kind(PluginKind::Connectors);
    toolbox.choose("tracker");
    EXPECT_FALSE(screen.named("B"));
    screen.press("Paste it");
    screen.type("Bearer x\n");
    EXPECT_TRUE(eventually([&] { return screen.named("It's kept. Paste another to replace it") != nullptr; }));
    EXPECT_EQ(keys->key("mcp.tracker.A"), "Bearer x");
    EXPECT_FALSE(Files::read(folder.filePath("extensions/mcp.json"))->contains("Bearer"));
    MCP::useSecrets({});
}
