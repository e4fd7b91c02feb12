#pragma once

#include "Creations/StageStep.h"

// The files that a person takes away, made from those that an agent works in: PDF and Word documents, spreadsheets, icons, films.
namespace Finished {

// Nothing when it is made, or when there is nothing yet to make it from; else a sentence.
std::optional<QString> build(const StageStep &step, const QString &folder);

}
