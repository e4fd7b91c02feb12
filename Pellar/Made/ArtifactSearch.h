#pragma once

#include "Made/Artifact.h"

// Looks for what was made in the current workspace. This reads files: never on the main thread.
namespace ArtifactSearch {

// All of it, the newest first.
QList<Artifact> gather();

using Placed = std::pair<Creation, QString>; // with the name of its project, or an empty one
QList<Placed> creations();

}
