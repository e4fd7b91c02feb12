#pragma once

#include "Records/Creation.h"

namespace Creations {

// What an agent is told that works on a creation: where it stands and what its current stage wants. `sources` are lines on what it
// draws on.
QString brief(const Creation &creation, const Blueprint &blueprint, bool withGuidance, const QStringList &sources);

}
