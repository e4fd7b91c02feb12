#pragma once

#include "Tools/FileVersions.h"

// Whether there is a copy of the file as it is now. Reads it to its end.
bool hasKeptCopy(const QString &path, const FileVersions &versions);
