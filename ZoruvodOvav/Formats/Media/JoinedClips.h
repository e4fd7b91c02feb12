#pragma once

#include <QStringList>

namespace VideoClip {

// Shows clips one after the other in one film, as large and as fast as the first, each with its own sound and all about equally loud. Takes
// the place of any file there when all is done. Gives the length in seconds. It takes its time: never on the main thread.
double join(const QStringList &clips, const QString &film);

}
