#pragma once

#include "Tools/OutsideContent.h"

#include <QString>

namespace ReadMarks {

// Marks in `read` what a session reads with a file: words of others when it was downloaded, and whatever those had read whose words it
// keeps, as a saved chat, a month of one, a turn that was broken off, a project's tasks or a file of a knowledge bundle.
void take(const QString &file, OutsideContent &read);

}
