#pragma once

#include <QString>

// Where the desktop lists its applications: from there Pellar is started, and quit on desktops that show no status items.
namespace LauncherEntry {

// Writes the user's entry, or leaves it to the program that it leads to.
void keep();

// The entry for a program at a path.
QString text(const QString &program, const QString &icon, bool isRelease);

// Whether an entry is this program's to write: it leads here, or to a program that is gone. A release takes it over from what a
// developer has built.
bool isOurs(const QString &entry, const QString &program, bool isRelease);

}
