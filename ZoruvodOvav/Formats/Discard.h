#pragma once

#include <QString>

namespace Discard {

// Moves a file or folder to the Trash, or deletes it at once with all that it holds.
void item(const QString &path, bool trashes);

}
