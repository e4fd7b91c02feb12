#pragma once

#include "PellarUpdater/AppBundle.h"
#include "PellarUpdater/UpdateManifest.h"
#include "Platform/Failure.h"

// Whether a build on the disk may be installed as the one that a manifest describes. Each check fails with its own sentence, and changes
// nothing on the disk.
namespace UpdateValidator {

// Whether the build can run with this system. It can be told before there is anything but the manifest.
void checkMinimumOS(const UpdateManifest &manifest);

// All that can be told without running it.
void validate(const AppBundle &bundle, const UpdateManifest &manifest, qint64 installedBuild);

// Starts it for a moment, without a screen: it may need a package that this computer lacks. Only for a build that is valid.
void checkStart(const AppBundle &bundle);
struct CantStart : Failure {
    using Failure::Failure;
};
bool canStart(const QString &program); // the same for any build

}
