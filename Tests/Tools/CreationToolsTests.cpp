#include "FolderTest.h"
#include "Records/Workspace.h"
#include "Tools/Shared/CreationTools.h"

using CreationToolsTest = FolderTest;

TEST_F(CreationToolsTest, FindACreationByHandleOrTitleAndNameTheOthers)
{
    write("extensions/blueprints/site/BLUEPRINT.md", "---\ndescription: Sites\n---\n");
    write("extensions/blueprints/site/stages/1-draft.md", "---\nproduces: index.html\n---\nDraft.");
    const ToolContext context;
    const auto find = [&](const QString &name) {
        return Workspaces::within({.folder = folder.path()}, [&] {
            const auto found = CreationTools::find(name, context);
            const auto *refusal = std::get_if<ToolOutput>(&found);
            return refusal ? refusal->text : std::get<CreationTools::Found>(found).creation.handle;
        });
    };
    EXPECT_EQ(find("Shop"), "There's no creation called Shop. There are none here yet; start one with start_creation.");
    write("creations/corner-shop/creation.json", R"({"blueprint": "site", "title": "Corner Café", "created": "2026-01-01T00:00:00Z"})");
    write("creations/old/creation.json", R"({"blueprint": "gone", "title": "Old", "created": "2026-01-02T00:00:00Z"})");
    EXPECT_EQ(find("Corner-Shop"), "corner-shop");
    EXPECT_EQ(find("CORNER CAFÉ"), "corner-shop");
    EXPECT_EQ(find("Shop"), "There's no creation called Shop. The creations here: corner-shop, old.");
    write("creations/corner-shop-2/creation.json", R"({"blueprint": "site", "title": "Corner Café", "created": "2026-01-03T00:00:00Z"})");
    EXPECT_EQ(
        find("corner café"), "There are 2 creations called corner café. Name the one you mean by its handle: corner-shop, corner-shop-2.");
    EXPECT_EQ(find("corner-shop-2"), "corner-shop-2");
    EXPECT_EQ(find("old"), "Old was made with the gone blueprint, which the harness no longer has.");
}
