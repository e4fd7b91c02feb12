#pragma once

#include "Chat/ChatDrop.h"

#include <QMimeData>

// What the user drags over a chat, and the files that it becomes when it is dropped.
namespace Dragged {

// One for each thing that is dragged; none when there is nothing that a chat can read.
QList<ChatDrop::Kind> kinds(const QMimeData &dragged);

// Files that can be attached stay what they are. Other pictures, and what isn't a file yet, are written as files; the rest is left out.
QStringList files(const QMimeData &dragged);

}
