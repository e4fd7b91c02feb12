#include "AIs/Models/ListedModels.h"
#include "AIs/Models/ModelFlow.h"

#include <gtest/gtest.h>

static ListedModel model(const QString &id, std::optional<int> year = {}, const QString &name = "Same")
{
    const auto made = year ? std::optional(QDateTime(QDate(*year, 3, 15), {}, Qt::UTC)) : std::nullopt;
    return {.id = id, .name = name, .made = made};
}

static QString ids(const QList<ListedModel> &models)
{
    QStringList ids;
    for (const ListedModel &model : models)
        ids.append(model.id);
    return ids.join(' ');
}

TEST(ListedModels, PutsModelsInOrderWithTheUndatedOnesLast)
{
    const QList<ListedModel> models{
        model("d"), model("c", 2024), model("b", 2025), model("a", 2024), model("f", {}, "Model 10"), model("e", {}, "model 9")};
    EXPECT_EQ(ids(ListedModels::sorted(models, {ModelOrder::Released})), "b a c e f d");
    EXPECT_EQ(ids(ListedModels::sorted(models, ReleaseOrder::OldestFirst)), "a c b e f d");
    EXPECT_EQ(ids(ListedModels::sorted(models, {ModelOrder::Name})), "e f a b c d");
    EXPECT_EQ(ids(ListedModels::sorted(models, {ModelOrder::Name, true})), "d c b a f e");
}

TEST(ListedModels, OffersWhatMakesSense)
{
    EXPECT_EQ(
        ids(ListedModels::offered({model("chat"), model("Text-EMBED-3"), {.id = "picture", .category = ModelCategory::Image}})), "chat");
    EXPECT_EQ(ListedModels::orders({}), QList{ModelOrder::Name});
    EXPECT_EQ(ListedModels::orders({model("a", 2024), model("b")}), (QList{ModelOrder::Name, ModelOrder::Released}));
    EXPECT_EQ(ListedModels::orders({model("a", 2024), model("b"), model("c")}), QList{ModelOrder::Name});
    EXPECT_EQ(ListedModels::released(model("a", 2025)), "Mar 2025");
    EXPECT_EQ(ListedModels::context({.contextWindow = 200000}), "200K");
}

// A model that nothing here works with would leave the user without an AI, once it is the default.
TEST(ListedModels, KnowsWhatWorksHere)
{
    const auto isUsable = [](const char *provider, const char *id, ModelCategory category) {
        return ListedModels::isUsable({.provider = provider, .id = id, .category = category});
    };
    EXPECT_TRUE(isUsable("anthropic", "claude-new", ModelCategory::Text));
    EXPECT_FALSE(isUsable("xai", "grok-4.5", ModelCategory::Text));
    EXPECT_TRUE(isUsable("xai", "grok-imagine-video-1.5", ModelCategory::Video));
    EXPECT_TRUE(isUsable("google", "gemini-3.1-flash-image", ModelCategory::Image));
    EXPECT_FALSE(isUsable("google", "imagen-4-ultra", ModelCategory::Image));
}

TEST(ModelFlow, SaysWhatAModelTakesAndGives)
{
    EXPECT_EQ(
        ModelFlow::of({"Image", "TEXT", "", "midi", "pdf", "image"}, {"text"}).words(), "Takes text, image, PDF, and midi; gives text");
    EXPECT_EQ(ModelFlow::of({}, {"video"}).words(), "Gives video");
}
