#pragma once

#include <QString>

// Where the desktop lists its applications: from there Pellar is started, and quit on desktops that show no status items.
namespace LauncherEntry {

// Makes the user's entry lead to this program.
void keep();

// The entry for a program at a path.
QString text(const QString &program, const QString &icon);

}
