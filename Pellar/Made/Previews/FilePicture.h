#pragma once

#include <QImage>

// What a file looks like: the picture itself, a page of a document, a moment of a film.
struct FilePicture {
    QImage image; // null when there is none
    QSizeF size; // of the original, where that has one

    // About as large as is needed: its shorter side has `edge` pixels, unless the original has fewer. What was seen before comes at once,
    // also after the program has ended. Takes its time, and ends with `Cancelled` when the work is stopped.
    static FilePicture of(const QString &file, int edge, int page = 0);
};
