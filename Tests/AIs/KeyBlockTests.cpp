#include "AIs/Keys/KeyBlock.h"

#include <gtest/gtest.h>

static const AddedModel backup{.provider = "openai", .id = "gpt", .name = "GPT"};
static const BlockedModel refused{.provider = "Anthropic", .category = ModelCategory::Text, .modelName = "Opus", .canChange = true};

static BlockedModel with(BlockedModel row, const std::function<void(BlockedModel &)> &change)
{
    change(row);
    return row;
}

TEST(KeyBlock, SaysWhatHappenedAndWhatCanBeDone)
{
    const struct {
        BlockedModel row;
        QString advice;
    } cases[] = {
        {refused,
            "Opus can't be used until Anthropic's key is replaced. You have no backup for it: another text model that you've added at the "
            "same "
            "quality. Add one, or replace Anthropic's key, in AIs, in the toolbar, to continue."},
        {with(refused, [](BlockedModel &row) { row.cannotReach = row.backupsOff = true; }),
            "Opus can't be used while Anthropic can't be reached. Model backups are turned off in Settings, under Permissions, so nothing "
            "stands "
            "in for it. Try again once Anthropic can be reached."},
        {with(refused,
             [](BlockedModel &row) {
                 row.agents = {"Ada"};
                 row.backup = backup;
             }),
            "Ada is set to use Opus, which can't be used until Anthropic's key is replaced. GPT (OpenAI) is your backup for it. Use it to "
            "continue? It stands in for Anthropic's models until the key works again, when you'll be asked whether to switch back. Ada's "
            "own "
            "settings aren't changed."},
        {with(refused, [](BlockedModel &row) { row.canChange = false; }),
            "This chat was started with Opus and can only carry on with it. Replace Anthropic's key in AIs, in the toolbar, to continue "
            "here, or "
            "start a new chat."},
        {with(refused,
             [](BlockedModel &row) {
                 row.category = ModelCategory::Image;
                 row.backup = backup;
                 row.cannotReach = true;
             }),
            "Opus, your default for images, can't be used while Anthropic can't be reached. GPT (OpenAI) is your backup for it. Use it, "
            "and it's "
            "your default for images until Anthropic answers again (it's asked every five minutes), when you'll be asked whether to switch "
            "back."},
    };
    for (const auto &[row, advice] : cases)
        EXPECT_EQ(row.advice(), advice);
}

TEST(KeyBlock, IsNamedAfterTheProvidersThatFail)
{
    const BlockedModel unreachable{.provider = "Google", .category = ModelCategory::Image, .cannotReach = true};
    EXPECT_EQ(KeyBlock{.rows = {refused}}.title(), "Anthropic's key isn't working");
    EXPECT_EQ((KeyBlock{.rows = {refused, unreachable}}.title()), "2 provider keys aren't working");
    EXPECT_EQ(KeyBlock{.rows = {unreachable}}.title(), "Google can't be reached");
    EXPECT_EQ(KeyBlock{.rows = {unreachable}}.closing(), "OK");
    EXPECT_EQ((KeyBlock{.rows = {unreachable}, .words = "Hello"}.closing()), "Continue");
    EXPECT_EQ(KeyBlock{.rows = {refused}}.closing(), "OK");
    EXPECT_EQ(KeyBlock{.rows = {with(refused, [](BlockedModel &row) { row.backup = backup; })}}.closing(), "Not Now");
}
