#pragma once

#include "Creations/FinishStage.h"

// What the tools for stages tell an agent beside how the work went.
namespace StageResults {

// Each is a paragraph, with the empty line before it; or empty.
QString aboutReplaced(const ReplacedFiles &replaced, const Creation &creation);
QString whereItRuns(const Creation &creation);
QString whatWasNotTried(const Creation &creation, const Blueprint &blueprint);

}
