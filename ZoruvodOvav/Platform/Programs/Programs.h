#pragma once

#include "Platform/Programs/ChildProgram.h"

#include <limits>

struct ProgramLimits {
    std::optional<std::chrono::milliseconds> time{}; // then it is asked to end, and killed 5 s later
    qint64 output = std::numeric_limits<qint64>::max(); // how many bytes of each stream are kept; the rest is only counted
};

struct ProgramResult {
    std::optional<int> exitCode{}; // absent when a signal ended it or it was stopped
    bool timedOut = false;
    bool isLeftOpen = false; // it was stopped, but for its windows
    QByteArray output{};
    QByteArray errors{};
    qint64 totalBytes = 0; // of all that it wrote

    bool succeeded() const { return exitCode == 0; }
};

// Child programs that are run to their end.
namespace Programs {

// Programs::run({.program = "git", .arguments = {"status"}, .folder = folder}, {.time = 120s})
// Fails when the program can't be started; how it ended is in the result. Ends with `Cancelled` when the work is stopped, after
// the program has gone.
ProgramResult run(const ProgramCommand &command, const ProgramLimits &limits = {});

// The same, but stopped work gets what the program wrote until then, without an exit code.
ProgramResult runOrStop(const ProgramCommand &command, const ProgramLimits &limits = {});

}
