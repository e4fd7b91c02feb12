#pragma once

#include <QByteArray>

// Adds one of many pieces. Qt 6.4 by itself copies all that is there to a new place each time its room is used up.
inline void addPiece(QByteArray &whole, QByteArrayView piece)
{
    if (const qsizetype size = whole.size() + piece.size(); size > whole.capacity())
        whole.reserve(2 * size);
    whole.append(piece);
}
