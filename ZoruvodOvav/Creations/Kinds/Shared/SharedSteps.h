#pragma once

#include "Creations/StageStep.h"

// Steps that any kind of creation may take.
namespace SharedSteps {

void embed(const StageStep &step, const Creation &creation); // pictures into the SVG files of a folder
void draw(const StageStep &step, const Creation &creation); // these as JPEG files

}
