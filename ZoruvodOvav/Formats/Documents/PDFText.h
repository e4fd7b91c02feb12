#pragma once

#include <QString>
#include <optional>

// What a PDF says.
struct PDFText {
    QString title; // that it gives itself, or empty
    QString text; // of all its pages, or empty when they are pictures

    // Nothing when it isn't a PDF that can be read.
    static std::optional<PDFText> read(const QByteArray &file);
};
