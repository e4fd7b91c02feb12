#pragma once

#include "Creations/Kinds/Extensions/ExtensionKit.h"
#include "Creations/StageStep.h"

// What the checks and steps of stages do, for all kinds of creations: a row each, which leads to a function in the folder of its kind.
// What has none can't be done by this program.
namespace AllKinds {

// What is wrong, a sentence each; none when the check passes. Fails with one when a file is missing that it has to read. It may run
// programs and wait for them.
using Check = QStringList (*)(const StageCheck &check, const Creation &creation);
Check check(const QString &word);

struct Step {
    const char *word;
    qsizetype paths; // how many files and folders stand behind the word
    // Fails with a sentence. Does nothing while there is nothing yet to work with: the checks say what is missing.
    void (*work)(const StageStep &step, const Creation &creation) = nullptr;
    bool makesFile = false; // that a person takes away. Such a line is never a command, and may have more words
    std::optional<qsizetype> makes{}; // which of the files; the last when nothing is said
    std::optional<ExtensionKit::Kind> installs{}; // with the user's word, in place of the work
    void (*renew)(const StageStep &step, const Creation &creation) = nullptr; // when a finished creation is reopened
};
const Step *step(const QString &word);

}
