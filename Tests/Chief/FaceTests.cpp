#include "Chief/Face/FacePose.h"
#include "Platform/Preferences.h"

#include <gtest/gtest.h>

static const QDateTime start = QDateTime::fromString("2026-12-31T12:00:00Z", Qt::ISODate);

TEST(Face, LooksAboutInTheSameWayAtTheSameMoment)
{
    const FacePose gasp = FacePose::lively(2.7232);
    EXPECT_DOUBLE_EQ(gasp.eyeOpen, 1.25);
    EXPECT_DOUBLE_EQ(gasp.mouthOpen, 0.9);
    EXPECT_NEAR(gasp.smile, 0.11565, 1e-5);
    const FacePose frown = FacePose::lively(18.52545);
    EXPECT_NEAR(frown.yaw, -0.22218, 1e-5);
    EXPECT_NEAR(frown.pitch, 0.22506, 1e-5);
    EXPECT_DOUBLE_EQ(frown.browPresence, 0.6);
    EXPECT_DOUBLE_EQ(FacePose::lively(4.18).eyeOpen, 0);
}

TEST(Face, GetsTiredAndWakesUp)
{
    FaceWatch watch(start);
    const auto eyes = [&](int seconds, bool isBusy = false) {
        return FacePose::of(watch.senses(start.addSecs(seconds), start.addSecs(seconds - 100), isBusy)).eyeOpen;
    };
    EXPECT_DOUBLE_EQ(eyes(590), 1);
    EXPECT_NEAR(eyes(730), 0.4, 1e-9);
    EXPECT_NEAR(eyes(1330), 0, 1e-9);
    EXPECT_DOUBLE_EQ(eyes(1330, true), 1);
    watch.touch(start.addSecs(1500));
    const FaceSenses waking = watch.senses(start.addSecs(1500).addMSecs(250), start, false);
    EXPECT_DOUBLE_EQ(waking.sleepiness().asleep, 0.5);
    EXPECT_DOUBLE_EQ(eyes(1501), 1);
}

TEST(Face, ReactsToTheGravestThingThatHappened)
{
    const struct {
        FaceNews now, before;
        std::optional<FaceEvent> event;
    } cases[] = {
        {{.working = 1, .awaiting = 1}, {.working = 2}, FaceEvent::Asked},
        {{}, {.working = 1, .failed = 1}, FaceEvent::Finished},
        {{.keysInTrouble = 1}, {.working = 1}, FaceEvent::Trouble},
        {{.working = 2}, {.working = 1, .awaiting = 1}, {}},
    };
    for (const auto &[now, before, event] : cases) {
        FaceWatch watch(start);
        watch.note(now, before, start);
        EXPECT_EQ(watch.senses(start, start, false).event, event);
    }
}

TEST(Face, KeepsWhatItIsntToDo)
{
    Preferences::shared().set("faceBehaviorsOff", QStringList{"sleepy", "dancing"});
    FaceWatch(start).turn(FaceBehavior::Reactions, false);
    EXPECT_EQ(Preferences::shared().value("faceBehaviorsOff").toStringList(), (QStringList{"reactions", "sleepy"}));
    EXPECT_TRUE(FaceWatch(start).isOn(FaceBehavior::Lively));
    Preferences::shared().remove("faceBehaviorsOff");
}
