#pragma once

#include "Formats/Documents/Typeset.h"

namespace WordDocument {

// Writes the blocks as a Word document, which takes the place of an old file when it is whole.
void write(const QList<Typeset::Block> &blocks, const QString &title, const QString &file);

}
