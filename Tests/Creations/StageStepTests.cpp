#include "Creations/StageStep.h"

#include <gtest/gtest.h>

TEST(StageSteps, AreCommandsUnlessTheirWordsFit)
{
    const QList<std::pair<QString, QString>> lines{
        {"embed pictures out", "embed"},
        {"embed pictures /tmp/out", ""},
        {"embed a b; touch x", ""},
        {" inventory  plan.json before.json", "inventory"},
        {"digest plan.json digest.md", ""},
        {"join clips.json clips film.mp4", "join"},
        {"install-skill skill", "install-skill"},
        {"typeset ../draft.md; ls", "typeset"}, // it never gets to a shell, and says itself what it needs
        {"make pdf", ""},
        {"", ""},
    };
    for (const auto &[line, kind] : lines)
        EXPECT_EQ(StageSteps::read(line).kind, kind) << qPrintable(line);
    EXPECT_EQ(StageSteps::read("draw  pictures").words, QStringList("pictures"));
}
