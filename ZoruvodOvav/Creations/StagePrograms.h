#pragma once

#include "Platform/Json.h"

// What stages run in a creation's folder.
namespace StageChecks {

// Runs a command line, for at most five minutes. Nothing when it succeeds, else why it failed: perhaps without a word.
std::optional<QString> run(const QString &command, const QString &folder);

// Starts the program that was made and asks it for each page that a file lists: what doesn't answer well, a sentence each. Fails when
// the program doesn't start; else it runs on. `file` is the name of the one that `object` was read from.
QStringList routeProblems(const Json &object, const QString &file, const QString &list, const QString &command, const QString &folder);

}
