#pragma once

#include "Tools/FileVersions.h"

// Whether there is a copy of the file as it is now. Reads it to its end.
bool hasKeptCopy(const QString &path, const FileVersions &versions);

// Whether a copy is of what no agent had made, as a call found it.
bool isOfOthers(const QString &copy);

// In words, where the copies are of what a call wrote over that no agent had made. Empty when it wrote over nothing of that kind.
QString copiesFromBefore(const QList<KeptVersion> &versions);
