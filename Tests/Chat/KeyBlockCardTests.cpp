#include "AIs/Keys/KeyBlock.h"
#include "Screen.h"

#include <QSignalSpy>

TEST(KeyBlockCard, OffersEachBackupAndAWayOut)
{
    const AddedModel backup{.provider = "openai", .id = "gpt", .name = "GPT"};
    const BlockedModel text{.provider = "Anthropic", .model = "anthropic/claude", .modelName = "Claude", .backup = backup};
    const BlockedModel image{.provider = "Google", .category = ModelCategory::Image, .model = "google/draw", .modelName = "Draw"};
    const KeyBlock one{.rows = {text}}, two{.rows = {text, image}};
    Screen screen("Chat/KeyBlockCard", {{"block", QVariant::fromValue(one)}}, {700, 500});
    QSignalSpy used(screen.window.rootObject(), SIGNAL(use(QVariant))), closed(screen.window.rootObject(), SIGNAL(closed()));
    EXPECT_FALSE(screen.named("Anthropic · Text"));
    EXPECT_TRUE(screen.named(text.advice()));
    screen.press("Use GPT (OpenAI)");
    ASSERT_EQ(used.size(), 1);
    EXPECT_EQ(used[0][0].value<QVariant>().value<BlockedModel>(), text);

    screen.window.rootObject()->setProperty("block", QVariant::fromValue(two));
    EXPECT_TRUE(eventually([&] { return screen.named("Anthropic · Text") && screen.named("Google · Image"); }));
    screen.press("Use GPT (OpenAI)");
    EXPECT_EQ(used.size(), 2);
    screen.press(two.closing());
    EXPECT_EQ(closed.size(), 1);
}
