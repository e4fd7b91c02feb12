#pragma once

#include "Creations/StageStep.h"

// Films: a script, a first frame and a clip for each shot, and the clips joined.
namespace Film {

// The checks of stages, and the step that joins the clips.
QStringList film(const StageCheck &check, const Creation &creation);
QStringList filmed(const StageCheck &check, const Creation &creation);
void join(const StageStep &step, const Creation &creation);

// Each problem is a sentence.
QStringList scriptProblems(const Json &script, const QString &file);
QStringList clipProblems(const Json &script, const QString &place, const std::optional<QString> &film, const QString &folder);

}
