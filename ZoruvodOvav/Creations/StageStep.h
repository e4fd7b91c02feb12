#pragma once

#include "Records/Creation.h"

// One line of what a stage runs before its checks, or after them: "typeset DRAFT.md draft.pdf report".
struct StageStep {
    QString kind{}; // the first word; empty for anything that the program doesn't do itself: the whole line is a command then
    QString line{};
    QStringList words{}; // behind the first; none of a command
    bool operator==(const StageStep &) const = default;
};

namespace StageSteps {

// A line with another number of words, or with a path that leaves the creation's folder, is a command.
StageStep read(const QString &line);

// Takes one that is no command and installs nothing. Fails with a sentence.
void take(const StageStep &step, const Creation &creation);

// For a finished creation that is about to be reopened: notes anew what the step has noted of things that others go on with. Gives the
// file; most steps have none.
std::optional<QString> renew(const StageStep &step, const Creation &creation);

}
