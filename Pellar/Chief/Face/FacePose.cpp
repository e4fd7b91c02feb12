#include "Chief/Face/FacePose.h"

#include <cmath>
#include <numbers>

// A fraction that looks like chance, and is always the same for one stretch of time and one purpose.
static double chance(qint64 stretch, quint64 purpose)
{
    quint64 hash = quint64(stretch) * 2654435761 + purpose;
    hash = (hash ^ (hash >> 33)) * 0xff51afd7ed558ccd;
    hash ^= hash >> 33;
    return hash % 100000 / 100000.0;
}

static double blink(double phase)
{
    return phase >= 0 && phase < 0.16 ? 1 - std::sin(std::numbers::pi * phase / 0.16) : 1;
}

struct Gaze {
    double yaw, pitch;
};

static Gaze target(qint64 stretch)
{
    return {1.3 * chance(stretch, 92119722787) - 0.65, 0.56 * chance(stretch, 105600657829) - 0.22};
}

static Gaze gaze(double time)
{
    constexpr double length = 2.3;
    const auto stretch = qint64(time / length);
    const Gaze from = target(stretch), to = target(stretch + 1);
    const double way = smoothStep(5 * (time - length * stretch) / length);
    return {from.yaw + way * (to.yaw - from.yaw), from.pitch + way * (to.pitch - from.pitch)};
}

static double eyeOpen(double time)
{
    constexpr double length = 4.1;
    const auto stretch = qint64(time / length);
    const double phase = time - length * stretch;
    return stretch % 3 == 0 ? std::min(blink(phase), blink(phase - 0.304)) : blink(phase);
}

FacePose FacePose::lively(double time)
{
    const Gaze looks = gaze(time);
    FacePose pose{.yaw = looks.yaw, .pitch = looks.pitch, .eyeOpen = ::eyeOpen(time)};
    constexpr double length = 12;
    const auto stretch = qint64(time / length);
    const double begins = 1 + 5 * chance(stretch, 150537107969), which = chance(stretch, 137056172927);
    const FaceEvent event = which < 0.42 ? FaceEvent::Finished : which < 0.72 ? FaceEvent::Asked : FaceEvent::Trouble;
    pose.react(event, time - length * stretch - begins, 0.08 * std::sin(0.5 * time));
    return pose;
}

void FacePose::react(FaceEvent event, double age, double wobble)
{
    if (!(age > 0 && age < 2))
        return;
    const double strength = smoothStep(age / 0.3) * smoothStep((2 - age) / 0.3);
    mouthPresence = std::max(mouthPresence, strength);
    smile += wobble;
    switch (event) {
    case FaceEvent::Finished: // a grin
        smile += strength * (1 - smile);
        break;
    case FaceEvent::Asked: // a gasp
        smile -= 0.8 * strength * smile;
        mouthOpen = 0.9 * strength;
        eyeOpen *= 1 + 0.25 * strength;
        yaw *= 1 - strength;
        pitch *= 1 - strength;
        browPresence = strength;
        browLeft = browRight = 0.85;
        break;
    case FaceEvent::Trouble: // a frown
        smile -= strength * (smile - 0.12);
        browPresence = 0.6 * strength;
        browLeft = browRight = 0.1;
        break;
    }
}

FacePose FacePose::mixed(const FacePose &other, double by) const
{
    if (by <= 0)
        return *this;
    if (by >= 1)
        return other;
    FacePose pose;
    for (const auto field : {&FacePose::yaw, &FacePose::pitch, &FacePose::eyeOpen, &FacePose::smile, &FacePose::mouthOpen,
             &FacePose::mouthPresence, &FacePose::browPresence, &FacePose::browLeft, &FacePose::browRight})
        pose.*field = this->*field + by * (other.*field - this->*field);
    return pose;
}

FacePose FacePose::of(const FaceSenses &senses)
{
    FacePose pose{.eyeOpen = blink(std::fmod(senses.time, 7.3))};
    const double phase = std::fmod(senses.time, 360);
    if (senses.on.contains(FaceBehavior::Lively) && phase < 60)
        pose = pose.mixed(lively(senses.time), smoothStep(phase / 0.6) * smoothStep((60 - phase) / 0.6));
    const auto [drowsy, asleep] = senses.sleepiness();
    if (senses.on.contains(FaceBehavior::Sleepy) && drowsy > 0) {
        pose.yaw *= 1 - drowsy;
        pose.pitch += drowsy * (0.12 - pose.pitch);
        pose.eyeOpen *= 1 - 0.6 * drowsy - 0.4 * asleep;
        pose.mouthPresence *= 1 - drowsy;
        pose.browPresence *= 1 - drowsy;
    }
    if (senses.on.contains(FaceBehavior::Reactions) && senses.event)
        pose.react(*senses.event, senses.eventAge);
    return pose;
}
