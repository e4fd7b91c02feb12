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

TEST(Theme, HasWordsThatCanBeRead)
{
    for (const Theme &theme : Theme::all()) {
        const QColor panel = theme.panel.colour(), words = theme.tertiary();
        const Shade seen = theme.panel.toward(Shade::of(words.rgb()), words.alphaF());
        EXPECT_GE(Theme::contrast(seen.colour(), panel), 4.5) << qPrintable(theme.name);
        EXPECT_GE(Theme::contrast(theme.accentInk(), panel), 4.5) << qPrintable(theme.name);
        for (const QColor &ground : {theme.chosen.bottom, theme.accent})
            EXPECT_GE(Theme::contrast(theme.inkOn(ground), ground), 4) << qPrintable(theme.name);
        EXPECT_GE(Theme::contrast(theme.inkOnChosen(), theme.chosen.top), 3.5) << qPrintable(theme.name);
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
