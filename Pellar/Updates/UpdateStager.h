#pragma once

#include "PellarUpdater/UpdateStateDirectory.h"

// Makes of a downloaded archive a build that waits to be installed.
namespace UpdateStager {

// Whether an archive may have such a name in it.
bool isSafe(const QByteArray &entry);

// Fails, and leaves an update that waits already as it is, unless the archive is the one that its manifest names, holds only the program,
// and that passes every check.
void stage(const QString &archive, const UpdateManifest &manifest, qint64 installedBuild, const UpdateStateDirectory &state);

}
