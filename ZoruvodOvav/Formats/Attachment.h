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
    bool operator==(const Attachment &) const = default;
};
