#pragma once

#include "Creations/StageStep.h"

// A text that answers one question, from sources that it cites by their numbers.
namespace Report {

QStringList checkResearch(const StageCheck &check, const Creation &creation);
QStringList checkCitations(const StageCheck &check, const Creation &creation);
// Puts the numbered sources below the report, in place of those that stand there.
void cite(const StageStep &step, const Creation &creation);

// What is wrong with the research, in sentences that begin with the file's name.
QStringList researchProblems(const Json &research, const QString &file);

// The numbers that a text cites, "[1]" or "[2, 5]", as often as they stand there.
QList<qint64> citations(const QString &text);
QStringList citationProblems(const QString &report, const Json &research, const QString &name, const QString &file);
QString withSources(const QString &report, const Json &research);

}
