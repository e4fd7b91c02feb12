#pragma once

#include "Formats/Documents/Typeset.h"

// Blocks and pictures as the pages of a PDF. It takes its time: never on the main thread.
namespace Typeset {

enum class Layout {
    Book, // each title begins a page
    Screenplay,
    Report,
    Document, // on the paper of the user's country, its first page without a number
};

// With a page of its own for the lines of a cover, if there are any.
QByteArray pdf(const QList<Block> &blocks, Layout layout, const QStringList &cover = {});

// One page for each picture, as large as it is. Those that can't be read are left out; nothing when none can.
std::optional<QByteArray> pdfOfPictures(const QStringList &files);

}
