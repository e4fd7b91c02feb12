#pragma once

#include <QStringList>
#include <optional>

class QIODevice;

// What a PDF says.
struct PDFText {
    QString title{}; // that it gives itself, or empty
    QStringList pages{}; // the text of each, empty when it is a picture
    bool isLocked = false; // it opens only with a password, and shows no page

    QString text() const { return pages.join('\n'); }

    // Nothing when it isn't a PDF that can be read.
    static std::optional<PDFText> read(QIODevice &file);
    static std::optional<PDFText> read(const QByteArray &file);
};
