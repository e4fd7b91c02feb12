#pragma once

#include <QStringList>

// What git ignores in a folder that others may get by it.
namespace Git {

// Takes out of the snapshots from the next one on what a ".gitignore" names, but for what somebody put there with git themselves. The files
// stay, and earlier snapshots hold them. Gives which.
QStringList leaveOutIgnored(const QString &folder);

// Has git ignore files of this name in this folder alone, as a ".gitignore" does for all who share it.
void ignoreHere(const QString &name, const QString &folder);

}
