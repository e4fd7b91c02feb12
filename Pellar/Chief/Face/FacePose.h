#pragma once

#include "Chief/Face/FaceWatch.h"

// The expression of the face at one moment. Its features lie on a sphere: `yaw` and `pitch` turn it, in radians, to the right and down.
struct FacePose {
    double yaw = 0;
    double pitch = 0;
    double eyeOpen = 1; // 0: shut
    double smile = 0.5; // 0: a straight mouth
    double mouthOpen = 0;
    double mouthPresence = 0; // how much is seen of it
    double browPresence = 0;
    double browLeft = 0; // how high it is
    double browRight = 0;
    bool operator==(const FacePose &) const = default;

    // The face as it is when few movements are wanted, and while its panel is open.
    static FacePose resting() { return {.smile = 0.55, .mouthPresence = 1}; }
    static FacePose attentive() { return {.smile = 0, .mouthPresence = 1, .browPresence = 1, .browLeft = 1, .browRight = 0.12}; }

    static FacePose of(const FaceSenses &senses);
    // Looking about, so many seconds after it appeared. The same moment always looks the same.
    static FacePose lively(double time);

    FacePose mixed(const FacePose &other, double by) const;
    // Lays the expression for an event over it, which began so many seconds ago and lasts two.
    void react(FaceEvent event, double age, double wobble = 0);
};
