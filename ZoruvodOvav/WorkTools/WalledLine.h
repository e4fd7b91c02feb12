#pragma once

#include "Platform/Programs/Shell.h"
#include "Platform/Programs/Wall.h"

// Command lines that may run behind a wall, and what that means for whoever reads their output.
namespace WalledLine {

// Runs a line, with a wall around it or without, as `Shell::runBesideUser` does. What it opens for the user starts outside of the wall:
// they may work there for hours, and save anywhere. `preparation` stands before each line.
ShellResult run(const QString &preparation, const QString &line, const QString &folder, std::chrono::milliseconds timeout,
    qint64 outputLimit, const QMap<QString, QString> &environment);

// What the wall most likely kept the line from: "reach ~/.ssh/id_rsa". Empty when its output tells of nothing like it. `folders` are those
// where the line may have been, `changed` the files that it names to change.
QString refused(const Wall &wall, const ShellResult &result, const QStringList &folders, const QStringList &changed);

}
