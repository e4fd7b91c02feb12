#pragma once

#include <QString>

// How long something may take, beside the measurements that tell whether it does. The table of all ends the run.
class Pair {
public:
    // Two measurements that belong together, one beside the other in the same run: how many times as long the first takes as the second,
    // and how many times it may. They go by their names and numbers ("openChat/5000"); with a dot and its name, a counter of theirs.
    Pair(const QString &what, const QString &first, const QString &second, double most);
    // What a single one tells: its milliseconds, or such a counter, which may hold a ratio.
    Pair(const QString &what, const QString &figure, double most);

    // Runs what was asked for, and tells of all that was measured whole.
    static void run();
};
