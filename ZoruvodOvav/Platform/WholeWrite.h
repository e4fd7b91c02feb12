#pragma once

#include <QFile>

// Writes all of it into an unbuffered file. On a full disk such a file takes what still fits, and only says why when it's given the rest.
inline bool writeWhole(QFile &file, const char *bytes, qint64 size)
{
    while (size > 0) {
        const qint64 written = file.write(bytes, size);
        if (written <= 0)
            return false;
        bytes += written;
        size -= written;
    }
    return true;
}
