#include "Platform/Files.h"
#include "Providers/AddedModels.h"
#include "Providers/Prices.h"
#include "Providers/Providers.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Providers, FindAModelByAllItsNames)
{
    AddedModels::add({.provider = "anthropic", .id = "claude-opus-5-5", .name = "Opus"});
    AddedModels::add({.provider = "openai", .id = "gpt-5", .name = "GPT-5"});
    AddedModels::add({.provider = "xai", .id = "grok", .name = "Grok"});
    const QMap<QString, QString> cases{
        {"Anthropic/Claude-Opus-5-5", "Opus"},
        {"claude-opus-5-5", "Opus"},
        {"ANTHROPIC", "Claude Opus 5.5"},
        {"gpt-5", "GPT-5"},
        {"xai/grok", ""},
        {"pellar-cloud/pellar-text", "Pellar Cloud Text"},
        {"pellar-cloud", ""},
        {"local", "Local placeholder (made-up replies)"},
        {" local", ""},
        {"", ""},
    };
    for (const auto &[reference, name] : cases.asKeyValueRange())
        EXPECT_EQ(Providers::model(reference).value_or(Model()).name, name) << qPrintable(reference);
    EXPECT_EQ(Providers::models().size(), 8);
    EXPECT_EQ(Providers::model("gpt-5")->contextWindow, 200'000);
    QFile::remove(AddedModels::file());
}

TEST(Prices, GoByTheUsersListFirst)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("prices.json");
    const Model sonnet = Providers::model("claude-sonnet-5-5").value();
    const Usage usage{1'000'000, 200'000, 10'000};
    EXPECT_DOUBLE_EQ(Prices::cost(usage, sonnet, file), 1.74);
    Files::write(file, R"({"anthropic/claude-sonnet-5-5": {"input": 3, "output": 1.0}, "openai/odd": {"input": 1}})");
    EXPECT_DOUBLE_EQ(Prices::cost(usage, sonnet, file), 3.01);
    EXPECT_EQ(Prices::price({.provider = "openai", .id = "odd"}, file), std::nullopt);
    Files::write(file, R"({"anthropic/claude-sonnet-5-5": {"input": 3, "output": 1.0}, "local/placeholder": 4})");
    EXPECT_DOUBLE_EQ(Prices::cost(usage, sonnet, file), 1.74);
    EXPECT_DOUBLE_EQ(Prices::cost(usage, Providers::model("local").value(), file), 0);
}

TEST(Prices, AreShownToTheCent)
{
    for (const auto &[dollars, shown] :
        QList<std::pair<double, QString>>{{-1, ""}, {0, ""}, {0.0049, "under 1¢"}, {0.006, "$0.01"}, {12.349, "$12.35"}})
        EXPECT_EQ(Prices::shown(dollars), shown);
}
