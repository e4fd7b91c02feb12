#pragma once

#include "Platform/Programs/Sandbox.h"

struct ShellResult {
    std::optional<int> exitCode{}; // absent when a signal ended the command or it was stopped
    QString output{}; // standard output and errors together
    qint64 totalBytes = 0; // of all that it wrote
    bool timedOut = false;
    bool isLeftOpen = false; // it was stopped, but for its windows
};

// Command lines, which the user's login shell reads.
namespace Shell {

// Runs the line to its end. It is stopped when the time is up or the work is cancelled; both give a result with what it wrote
// until then. Keeps the first `outputLimit` bytes. Fails when the shell can't be started.
ShellResult run(const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit,
    const QMap<QString, QString> &environment);

// The same, but what it has on the user's screen stays open when it is stopped: the user may be writing there.
ShellResult runBesideUser(const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit,
    const QMap<QString, QString> &environment);

// The same for a line that nobody allowed: it runs in the sandbox, with nothing of the user's own settings.
ShellResult runIn(
    const Sandbox &sandbox, const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit);

// The shell with that line, for whoever starts it in another way.
ProgramCommand command(const QString &line, const QString &folder, const QMap<QString, QString> &environment);

}
