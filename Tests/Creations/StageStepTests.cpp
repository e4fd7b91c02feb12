#include "Creations/StageStep.h"

#include <gtest/gtest.h>

using Kind = StageStep::Kind;

TEST(StageSteps, AreCommandsUnlessTheirWordsFit)
{
    const QList<std::pair<QString, Kind>> lines{
        {"embed pictures out", Kind::Embed},
        {"embed pictures /tmp/out", Kind::Command},
        {"embed a b; touch x", Kind::Command},
        {" inventory  plan.json before.json", Kind::Inventory},
        {"digest plan.json digest.md", Kind::Command},
        {"join clips.json clips film.mp4", Kind::Join},
        {"install-skill skill", Kind::InstallSkill},
        {"typeset ../draft.md; ls", Kind::Typeset}, // it never gets to a shell, and says itself what it needs
        {"make pdf", Kind::Command},
        {"", Kind::Command},
    };
    for (const auto &[line, kind] : lines)
        EXPECT_EQ(StageSteps::read(line).kind, kind) << qPrintable(line);
    EXPECT_EQ(StageSteps::read("draw  pictures").words, QStringList("pictures"));
}
