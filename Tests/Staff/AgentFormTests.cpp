#include "Screen.h"
#include "Sessions/Sessions.h"
#include "Staff/Personnel.h"

class AgentFormTest : public Sessions { };

TEST_F(AgentFormTest, ShowsWhatChangesElsewhereAndKeepsWhatWasTyped)
{
    Personnel personnel(place);
    ASSERT_TRUE(QTest::qWaitFor([&] { return personnel.agents()->isRead(); }));
    Screen screen("Staff/AgentForm", {{"personnel", QVariant::fromValue(&personnel)}, {"editing", QVariant::fromValue(ada)}}, {520, 700});
    screen.press("Researcher");
    screen.type("Editor");
    const Agent changed = within([&] { return Agents::change(ada, {.name = "Ada L.", .role = "Poet", .instructions = "Be brief."}); });
    screen.window.rootObject()->setProperty("editing", QVariant::fromValue(changed));
    EXPECT_TRUE(screen.named("Ada L."));
    EXPECT_TRUE(screen.named("Editor"));
    screen.press("Save");
    const auto now = [&] { return Agents::read(ada.file->section('/', 0, -2)); };
    EXPECT_TRUE(QTest::qWaitFor([&] { return now().role == "Editor"; }));
    EXPECT_EQ(now().name, "Ada L.");
    EXPECT_EQ(now().instructions, "Be brief.");
}
