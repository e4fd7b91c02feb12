#pragma once

#include "Records/StageCheck.h"

namespace StageChecks {

// What a check demands, as a part of a sentence.
QString summary(const StageCheck &check);

}
