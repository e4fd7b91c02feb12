#pragma once

#include <QString>

// Two measurements that belong together, one beside the other in the same run: how many times as long the first takes as the second, and
// how many times it may. Each stands where its measurements do; the table of all ends the run.
class Pair {
public:
    // By their names and numbers: "openChat/5000".
    Pair(const QString &what, const QString &first, const QString &second, double most);

    // Runs what was asked for, and tells of all pairs that were measured whole.
    static void run();
};
