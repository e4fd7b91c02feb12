#pragma once

#include <QString>

// Tells the user something while they may be looking elsewhere.
namespace Notices {

// Shows nothing where the desktop has no notifications.
void show(const QString &title, const QString &body);

}
