#pragma once

#include <QByteArray>
#include <QString>

// A picture or a PDF that goes to a model together with a message.
struct Attachment {
    enum class Kind { Image, PDF };

    QString path; // as people see it, the home folder as "~"
    Kind kind = Kind::Image;
    QString mediaType;
    QByteArray data;

    // By the file's name alone.
    static bool canAttach(const QString &file);

    // Fails when the file is of another kind, can't be read or is too large for a model.
    static Attachment read(const QString &file);

    bool operator==(const Attachment &) const = default;
};
