#include "Platform/Preferences.h"
#include "Themes/Surroundings.h"
#include "Themes/ThemeChoice.h"

#include <gtest/gtest.h>

TEST(Theme, IsFoundByNamesOfEarlierVersions)
{
    const QMap<QString, QString> current{{"Midnight", "Midnight"}, {"Teal", "Forest"}, {"Rose", "Blush"}, {"midnight", "Sky"}, {"", "Sky"}};
    for (const auto &[stored, name] : current.asKeyValueRange())
        EXPECT_EQ(Theme::named(stored).name, name) << qPrintable(stored);
}

TEST(Theme, HasWordsThatCanBeReadOnItsPanels)
{
    const auto light = [](const QColor &colour) {
        const auto part = [](double value) { return value <= 0.03928 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); };
        return 0.2126 * part(colour.redF()) + 0.7152 * part(colour.greenF()) + 0.0722 * part(colour.blueF()) + 0.05;
    };
    for (const Theme &theme : Theme::all()) {
        const QColor panel = theme.panel.colour(), words = theme.tertiary();
        const double share = words.alphaF();
        const QColor seen = QColor::fromRgbF(words.redF() * share + panel.redF() * (1 - share),
            words.greenF() * share + panel.greenF() * (1 - share), words.blueF() * share + panel.blueF() * (1 - share));
        EXPECT_GE(std::max(light(seen), light(panel)) / std::min(light(seen), light(panel)), 4.5) << qPrintable(theme.name);
    }
}

TEST(Backdrop, ReadsWhatItCanFromDamagedSettings)
{
    using namespace BackdropTexture;
    const QList<std::pair<QByteArray, Backdrop>> cases{
        {Backdrop{Washes, 0.5, "", true}.json(), {Washes, 0.5, "", true}},
        {R"({"texture": "marble", "strength": 3})", {Paper, 1, "Grey", false}},
        {R"({"strength": -1, "tint": 4, "isBehindChats": true})", {Paper, 0, "Grey", true}},
        {"[1]", {}},
        {"{", {}},
    };
    for (const auto &[json, backdrop] : cases)
        EXPECT_EQ(Backdrop::read(json), backdrop) << json.constData();
}

TEST(ThemeChoice, KeepsTheChoiceOfEveryWorkspace)
{
    Preferences &preferences = Preferences::shared();
    ThemeChoice choice(preferences, "default");
    choice.setName("Mint");
    choice.enter("studio");
    EXPECT_EQ(choice.name(), "");
    choice.setName("Forest");
    choice.setBackdrop({BackdropTexture::Mist});
    EXPECT_EQ(preferences.text("theme"), "Mint");
    EXPECT_EQ(preferences.text("theme.studio"), "Forest");
    EXPECT_EQ(ThemeChoice(preferences, "studio").backdrop().texture, BackdropTexture::Mist);

    choice.setBackdrop({});
    choice.forget("default");
    EXPECT_EQ(preferences.keys().filter("backdrop"), QStringList());
    EXPECT_EQ(choice.name("default"), "");
    choice.forget("studio");
}

TEST(Surroundings, OfAWorkspaceDoNotFollowTheOneOnScreen)
{
    ThemeChoice &shown = ThemeChoice::shared();
    shown.enter("default");
    Preferences::shared().set("theme.studio", "Forest");
    const Surroundings following({}), studio(Workspace{.handle = "studio"});
    shown.setName("Midnight");
    EXPECT_EQ(following.theme().name, "Midnight");
    EXPECT_EQ(studio.theme().name, "Forest");
    shown.setName({});
    shown.forget("studio");
}
