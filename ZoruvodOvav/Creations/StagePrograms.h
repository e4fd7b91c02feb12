#pragma once

#include <QString>
#include <optional>

// What stages run in a creation's folder.
namespace StageChecks {

// Runs a command line, for at most five minutes. Nothing when it succeeds, else why it failed: perhaps without a word.
std::optional<QString> run(const QString &command, const QString &folder);

}
