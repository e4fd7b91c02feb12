#include "FolderTest.h"
#include "Platform/Task.h"
#include "Providers/AddedModels.h"
#include "Tools/Shared/ModelOffers.h"

// A user who has keys for some providers and answers what they are asked.
class ModelOffersTest : public FolderTest {
protected:
    ModelOffersTest()
    {
        context.agent = {.handle = "ada", .name = "Ada"};
        context.models = folder.filePath("models.json");
        context.offers = true;
        context.apiKey = [this](const Model &model) {
            if (!keys.contains(model.provider))
                throw Failure("The keyring is locked.");
            return QString("key");
        };
        context.ask = [this](const ApprovalRequest &request) {
            asked.append(request);
            return answer;
        };
    }

    void settle(const QString &reference, std::optional<ModelQuality> missing = {})
    {
        ModelOffers::settle(ModelCategory::Image, reference, "Paint", missing, context);
    }

    QStringList keys{"openai"};
    ApprovalAnswer answer;
    QList<ApprovalRequest> asked;
    ToolContext context;
};

TEST_F(ModelOffersTest, AddWhatTheUserAcceptsAndRememberTheirNo)
{
    const QString flare = "openai/gpt-image-2.6-flare", sunburst = "openai/gpt-image-2.6-sunburst";
    settle(flare); // the chat was closed before anybody answered
    settle(flare);
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(asked[0].question, "Add GPT Image 2.6 Flare to your image models?");
    EXPECT_EQ(asked[0].agent, "@ada");
    EXPECT_EQ(asked[0].preview,
        "Economic · image · fast, for drafts and trying things\n\nIt's the model pictures would be made with here, and it isn't among your "
        "models. Once it's added, it's used and you aren't asked. If you'd rather not, you're asked each time it's used.");
    answer = {ApprovalAnswer::No()};
    settle(flare);
    settle(flare);
    EXPECT_EQ(asked.size(), 3);

    answer = {ApprovalAnswer::Yes()};
    settle(flare, ModelQuality::Premium);
    settle(sunburst);
    ASSERT_EQ(asked.size(), 4);
    EXPECT_EQ(asked[3].offer->why,
        "Ada asked for a premium model for pictures here, and you've added none. Once it's added, it's used whenever the work asks for "
        "one, "
        "and you aren't asked. If you'd rather not, your default, Paint, is used.");
    EXPECT_TRUE(AddedModels::named(sunburst, *context.models));
    EXPECT_EQ(AddedModels::declined(*context.models), QSet{flare});
}

TEST_F(ModelOffersTest, OfferOnlyWhatTheUserHasAKeyFor)
{
    settle("google/gemini-3-pro-image");
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].subject, "openai/gpt-image-2.6-sunburst"); // of the same quality
    EXPECT_TRUE(asked[0].offer->why.startsWith("Paint, which pictures would be made with here, needs a key you haven't added. "));
    keys.clear();
    settle("openai/gpt-image-2.6-flare");
    context.offers = false;
    keys = {"openai"};
    settle("openai/gpt-image-2.6-flare");
    EXPECT_EQ(asked.size(), 1);
}

TEST_F(ModelOffersTest, LeaveAStoppedOfferOpen)
{
    context.ask = [](const ApprovalRequest &) -> ApprovalAnswer {
        Channel<int>().receive();
        return {};
    };
    Task offer([&] { settle("openai/gpt-image-2.6-flare"); });
    offer.cancel();
    EXPECT_THROW(offer.get(), Cancelled);
    EXPECT_TRUE(AddedModels::declined(*context.models).isEmpty());
}
