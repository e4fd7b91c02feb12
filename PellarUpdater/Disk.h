#pragma once

#include <QString>

// What has to be on the disk itself before anything counts on it: the power may go at any moment.
namespace Disk {

// All that was written to the disk on which the path lies.
void sync(const QString &path);

// The names in a folder.
void syncFolder(const QString &folder);

}
