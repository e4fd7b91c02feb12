#pragma once

#include <QImage>
#include <QStringList>
#include <optional>

// A PDF. A program of its own reads it: a small one can ask for more memory than there is, and for work without end.
class PDFFile {
public:
    explicit PDFFile(const QString &path);
    explicit PDFFile(const QByteArray &contents) : path_("/dev/stdin"), contents_(contents) { }

    struct Facts {
        bool isLocked = false; // it opens only with a password, and shows no page
        QString title{}, author{}; // that it gives itself, or empty
        QList<QSizeF> pages{}; // their sizes as they are shown, in points
    };
    // Nothing when it isn't a PDF that can be read.
    std::optional<Facts> facts() const;

    struct Text {
        Facts facts;
        QStringList pages{}; // what each says, empty when it is a picture
    };
    // The same. Fails when there is more text than fits into the memory.
    std::optional<Text> text() const;

    // A page on nothing, in this size; null when it can't be drawn.
    QImage picture(int page, const QSize &size) const;

private:
    std::optional<QByteArray> ask(const QStringList &question) const;

    QString path_;
    QByteArray contents_; // read in place of a file
};
