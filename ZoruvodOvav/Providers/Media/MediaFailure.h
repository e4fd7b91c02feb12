#pragma once

#include "Platform/Failure.h"

// Why a vendor made no picture, sound or clip. A blocked request was refused for what it shows or says: sending it again unchanged
// can't help.
class MediaFailure : public Failure {
public:
    explicit MediaFailure(const QString &message, bool blocked = false) : Failure(message), blocked_(blocked) { }
    bool blocked() const { return blocked_; }

private:
    bool blocked_;
};
