#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// A picture or a PDF that goes to a model together with a message.
struct Attachment {
    enum class Kind { Image, PDF };

    QString path; // as people see it, the home folder as "~"
    Kind kind = Kind::Image;
    QString mediaType;
    QByteArray data;

    // By the file's name alone.
    static bool canAttach(const QString &file);

    // Why a file can't be attached: another kind, unreadable, or too large. Doesn't read it.
    static std::optional<QString> refusal(const QString &file);

    // Fails for the same reasons. A picture comes as it is shown, and no larger than models look at.
    static Attachment read(const QString &file);

    bool operator==(const Attachment &) const = default;
};
