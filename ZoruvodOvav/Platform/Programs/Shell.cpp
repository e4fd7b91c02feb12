#include "Platform/Programs/Shell.h"

#include "Platform/Programs/Programs.h"

ProgramCommand Shell::command(const QString &line, const QString &folder, const QMap<QString, QString> &environment)
{
    // The user's login files may have gone to another folder, where the line would read and write over what lies there.
    const QString back = folder.isEmpty() ? "" : "builtin cd -P -- '" + QString(folder).replace('\'', "'\\''") + "' || exit\n";
    return {.program = "/bin/bash", .arguments = {"-l", "-c", back + line}, .folder = folder, .environment = environment};
}

static ShellResult resultOf(ProgramCommand shell, std::chrono::milliseconds timeout, qint64 outputLimit)
{
    shell.mergesErrors = true;
    const ProgramResult result = Programs::runOrStop(shell, {.time = timeout, .output = outputLimit});
    return {.exitCode = result.exitCode,
        .output = QString::fromUtf8(result.output),
        .totalBytes = result.totalBytes,
        .timedOut = result.timedOut,
        .isLeftOpen = result.isLeftOpen};
}

ShellResult Shell::run(const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit,
    const QMap<QString, QString> &environment)
{
    return resultOf(command(line, folder, environment), timeout, outputLimit);
}

ShellResult Shell::runBesideUser(const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit,
    const QMap<QString, QString> &environment)
{
    ProgramCommand shell = command(line, folder, environment);
    shell.leavesWindows = true;
    return resultOf(shell, timeout, outputLimit);
}

ShellResult Shell::runIn(
    const Sandbox &sandbox, const QString &line, const QString &folder, std::chrono::milliseconds timeout, qint64 outputLimit)
{
    return resultOf(sandbox.command(line, folder), timeout, outputLimit);
}
