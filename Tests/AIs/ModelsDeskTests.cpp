#include "AIs/Keys/KeyHealth.h"
#include "AIs/Models/ModelsDesk.h"
#include "Wait.h"

#include <gtest/gtest.h>

TEST(ModelsDeskTest, KeepsTheUsersModels)
{
    ModelsDesk desk;
    desk.setAgents({QVariant::fromValue(Agent{.name = "Ada", .models = {{Agent::Purpose::Brain, "anthropic/quick"}}})});
    for (const QString id : {"grand", "quick"}) {
        desk.add({.provider = "anthropic", .id = id, .name = id});
        desk.type(id.toUpper(), "premium", "Good");
        desk.save();
        EXPECT_EQ(desk.edit(), std::nullopt) << qPrintable(desk.trouble());
    }
    ASSERT_TRUE(eventually([&] { return desk.parts().size() == 1; }));
    const QList<AddedModel> models = AddedModels::saved();
    ASSERT_EQ(models.size(), 2);
    EXPECT_EQ(models[0].name, "GRAND");
    EXPECT_TRUE(models[0].isDefault);
    desk.makeDefault(models[1]);
    EXPECT_EQ(AddedModels::defaultModel(ModelCategory::Text)->id, "quick");

    // A list that can't be written says so, and the form stays open.
    QFile::remove(AddedModels::file());
    QDir().mkdir(AddedModels::file());
    desk.change(models[0]);
    desk.type("Other", "standard", "");
    desk.save();
    EXPECT_NE(desk.trouble(), "");
    EXPECT_TRUE(desk.edit().has_value());
    QDir().rmdir(AddedModels::file());

    // What was typed is there again, but for what was discarded.
    desk.leave();
    ModelsDesk later;
    later.change(models[0]);
    EXPECT_EQ(later.edit()->model.name, "Other");
    later.discard();
    later.change(models[0]);
    EXPECT_EQ(later.edit()->model.name, "GRAND");
}

TEST(ModelsDeskTest, SaysWhichKeysAreInTrouble)
{
    const ModelsDesk desk;
    EXPECT_FALSE(desk.standing().contains("OpenAI"));
    KeyHealth::shared().pretend("OpenAI", true);
    EXPECT_TRUE(eventually([&] { return desk.standing()["OpenAI"] == "Key not working"; }));
    KeyHealth::shared().pretend("OpenAI", false);
    EXPECT_TRUE(eventually([&] { return !desk.standing().contains("OpenAI"); }));
}
