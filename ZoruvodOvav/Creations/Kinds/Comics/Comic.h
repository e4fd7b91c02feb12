#pragma once

#include "Records/Creation.h"
#include "Records/StageCheck.h"

// Comics: a script, a picture for each panel, and pages that place these and letter them.
namespace Comic {

// The checks of stages: each problem is a sentence.
QStringList comic(const StageCheck &check, const Creation &creation);
QStringList lettered(const StageCheck &check, const Creation &creation);

QStringList scriptProblems(const Json &script, const QString &file);
// What the pages in a folder lack of the script.
QStringList letteringProblems(const Json &script, const QString &pages, const QString &folder);

}
