#pragma once

#include "Tools/ToolContext.h"

// The file that a call makes, among the session's own.
struct Destination {
    QString path{};
    bool isThere = false; // it would be replaced
    bool isAsked = false; // … only with the user's word: nothing is kept of it, and the rules ask before files are changed there

    // Fails where nothing may be written.
    static Destination at(const QString &path, const ToolContext &context);

    // What the call then asks for.
    PermissionRequest with(PermissionRequest request) const;
    bool operator==(const Destination &) const = default;
};
