#pragma once

#include "PellarUpdater/UpdateManifest.h"

#include <functional>

// The way to the server on which new builds are published. Both wait, and throw what the transfer throws.
namespace UpdateFeed {

// The newest build; nothing while none is published.
std::optional<UpdateManifest> fetchManifest();

// Writes the archive of a build into a file. `onProgress` hears at each hundredth how much of it is there, and nothing as long as
// nobody knows how large it is.
void downloadArchive(const UpdateManifest &manifest, const QString &file, const std::function<void(std::optional<double>)> &onProgress);

}
