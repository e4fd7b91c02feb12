#include "Platform/Failure.h"
#include "Providers/Providers.h"
#include "Sessions/Judgements/ApprovalReasons.h"
#include "Sessions/Judgements/ChiefQuestion.h"
#include "Sessions/Judgements/TakeOver.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ApprovalReasons, AreShortNotes)
{
    const QString words = QString("word ").repeated(60); // 300 characters
    const QList<std::pair<QString, QString>> cases{
        {"", ""},
        {" \"Builds it\n for  the test.\" ", "Builds it for the test."},
        {"“So.”", "So."},
        {"\"", "\""},
        {QString(249, 'a') + ". " + words, QString(249, 'a') + '.'},
        {words, words.left(279) + "…"},
        {QString(300, 'a'), QString(280, 'a') + "…"},
    };
    for (const auto &[answer, note] : cases)
        EXPECT_EQ(ApprovalReasons::tidy(answer), note);
}

TEST(ApprovalReasons, AreWrittenByAnEconomicModelThatCanBeUsed)
{
    const QTemporaryDir folder;
    const QString models = folder.filePath("models.json");
    const Model own = Providers::named("openai")->models().first(), cheap = Providers::named("anthropic")->models().first();
    QString withoutKey;
    const auto key = [&](const Model &model) {
        if (model.provider == withoutKey)
            throw Failure("There's no key.");
        return QString();
    };
    AddedModels::add({.provider = cheap.provider, .id = cheap.id, .quality = ModelQuality::Standard}, models);
    EXPECT_EQ(ApprovalReasons::writer(own, key, models), own);
    AddedModels::add({.provider = cheap.provider, .id = cheap.id, .quality = ModelQuality::Economic}, models);
    EXPECT_EQ(ApprovalReasons::writer(own, key, models)->reference(), cheap.reference());
    withoutKey = "anthropic";
    EXPECT_EQ(ApprovalReasons::writer(own, key, models), own);
    EXPECT_EQ(ApprovalReasons::writer(*Providers::model("local"), key, models), std::nullopt);
}

TEST(ChiefQuestion, ShowsAllThatIsWantedOrSaysWhatIsMissing)
{
    ApprovalRequest request;
    request.tool = "Terminal";
    request.subject = "make";
    request.question = "Run this?";
    EXPECT_EQ(ChiefQuestion::wanted(request), "What's wanted: Run this?\nTerminal(make)");
    request.agent = "@ada";
    request.preview = QString(4000, 'a') + "bcd";
    EXPECT_EQ(ChiefQuestion::wanted(request),
        "What's wanted, by @ada: Run this?\nTerminal(make)\n\n" + QString(4000, 'a') + "\n(3 more characters not shown)");
    EXPECT_TRUE(TakeOver::mayJudge(request));
    request.userOnly = true;
    EXPECT_EQ(TakeOver::judge(request, {}, {}).reason, "It's yours alone to allow.");
}
