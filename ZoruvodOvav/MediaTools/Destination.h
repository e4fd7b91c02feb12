#pragma once

#include "Tools/ToolContext.h"

// The file that a call makes, among the session's own.
struct Destination {
    QString path{};
    std::optional<Files::Stamp> replaced{}; // the file that is there, as it was judged
    bool isAsked = false; // … only with the user's word: nothing is kept of it, and the rules ask before files are changed there

    // `path` may have another ending than the one that the call named. Then only what an agent made there is replaced. Fails where nothing
    // may be written.
    static Destination at(const QString &path, const QString &named, const ToolContext &context);

    // What the call then asks for.
    PermissionRequest with(PermissionRequest request) const;
    bool operator==(const Destination &) const = default;
};
