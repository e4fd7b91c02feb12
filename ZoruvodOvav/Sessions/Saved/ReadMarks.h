#pragma once

#include <QString>

// What the sessions had read whose words a file keeps: a saved chat, a month of one, a turn that was broken off, or a file of a knowledge
// bundle. Whoever reads the file has read that too.
struct ReadMarks {
    bool outside = false;
    bool privately = false;

    static ReadMarks of(const QString &file);
};
