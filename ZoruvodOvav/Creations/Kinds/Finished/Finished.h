#pragma once

#include "Creations/StageStep.h"

// The files that a person takes away, made from those that an agent works in.
namespace Finished {

void typeset(const StageStep &step, const Creation &creation); // a text as a PDF, laid out for its kind
void docx(const StageStep &step, const Creation &creation); // a text for word processors
void bind(const StageStep &step, const Creation &creation); // a folder of pictures as a PDF
void xlsx(const StageStep &step, const Creation &creation); // a table and what describes it as a spreadsheet
void icon(const StageStep &step, const Creation &creation); // a picture as an app's icon, in all its sizes
void record(const StageStep &step, const Creation &creation); // an animated page as a film

}
