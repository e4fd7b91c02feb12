#pragma once

#include "Platform/Descriptor.h"

#include <QString>

// Notes on the disk that a vendor is asked for a file that costs money: from before the request goes out until it is known what came of it.
// A note that is there without its program means that nobody knows: it may have been made and charged, and never have come.
class OrderNote {
public:
    // Of the current workspace. Where it can't be written, as on a full disk, the order goes on without it.
    explicit OrderNote(const QString &file);

    void remove();

    // Whether an earlier run of the program has left one for the file. It is told only once.
    static bool takeLeft(const QString &file);

private:
    const QString path_;
    Descriptor held_;
};
