#pragma once

#include "MediaTools/Destination.h"
#include "MediaTools/InputPicture.h"
#include "Providers/Media/VideoRequest.h"
#include "Tools/ToolInput.h"

// What a call for a clip comes to. Making a plan changes nothing.
struct VideoPlan {
    VideoRequest request{}; // its pictures have their names only, and are read when it is sent
    std::optional<InputPicture> firstFrame{};
    std::optional<InputPicture> lastFrame{};
    QList<InputPicture> references{};
    Destination file{};
    QString note{}; // how the model was chosen, for the agent; may be empty
    std::optional<ModelQuality> missing{}; // which the call asked for, and the user has no model of

    // Fails with the sentence that tells the agent what to ask for instead.
    static VideoPlan of(const ToolInput &input, const ToolContext &context);

    // By which the same call is known again.
    QString call() const;
    PermissionRequest permission(bool isOrdered) const;
    VideoRequest readyToSend() const;
};
