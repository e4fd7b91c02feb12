#pragma once

#include "Records/Creation.h"
#include "Records/StageCheck.h"

// Packages in Python that use its standard library alone: a library, with a command for the terminal if it is a tool.
namespace PackageKit {

// The checks of stages: each problem is a sentence.
QStringList package(const StageCheck &check, const Creation &creation);
QStringList packaged(const StageCheck &check, const Creation &creation);

// The name that code declares for what a design lists: "count" for "Text.count(words)".
QString identifier(const QString &name);

// The design, before any code is written.
QStringList designProblems(const Json &design, const QString &file);
// Whether the package in the folder builds, passes its tests and does what the design promises. Stops at the first that fails.
QStringList builtProblems(const Json &design, const QString &file, const QString &folder);

// How many tests ran, as their output tells.
qint64 testsRun(const QString &output);

}
