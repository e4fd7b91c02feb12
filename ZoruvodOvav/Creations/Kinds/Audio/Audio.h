#pragma once

#include "Creations/StageStep.h"

// Spoken pieces: a script, a recording for each of its segments, perhaps music, and all of it mixed.
namespace Audio {

// The checks of stages, and the step that mixes.
QStringList audio(const StageCheck &check, const Creation &creation);
QStringList recorded(const StageCheck &check, const Creation &creation);
void mix(const StageStep &step, const Creation &creation);

// Each problem is a sentence.
QStringList scriptProblems(const Json &script, const QString &file);
QStringList recordingProblems(const Json &script, const QString &place, const std::optional<QString> &mix, const QString &folder);

// What is said, as Markdown.
QString transcript(const Json &script);

}
