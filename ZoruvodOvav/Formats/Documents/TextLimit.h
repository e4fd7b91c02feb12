#pragma once

#include "Platform/Failure.h"

// A small document can say the same long text a million times, or fill a million rows up to the last column: it must not fill the
// memory. Counts its characters.
class TextLimit {
public:
    static constexpr qint64 most = 100'000'000;

    void add(qint64 count)
    {
        if ((count_ += count) > most)
            throw Failure("The document is too large to be read: it has more than 100 million characters.");
    }

private:
    qint64 count_ = 0;
};
