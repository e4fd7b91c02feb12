#pragma once

#include "Creations/StageStep.h"

// Presentations: first an outline, then a web page whose slides the script kit/deck.js shows. The harness asks that script, too.
namespace Deck {

QStringList checkOutline(const StageCheck &check, const Creation &creation);
QStringList checkSlides(const StageCheck &check, const Creation &creation); // as a browser draws them
void makePDF(const StageStep &step, const Creation &creation); // a page for each slide

QStringList outlineProblems(const Json &outline, const QString &file);

// The pages of several PDF files in one. Fails with a sentence.
QByteArray joined(const QList<QByteArray> &documents);

}
