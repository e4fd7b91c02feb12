#pragma once

#include <QString>

namespace IconSet {

// An app's icon in all its sizes, with the file that lists them, from one square picture. Fails when the picture won't do.
void write(const QString &picture, const QString &folder);

}
