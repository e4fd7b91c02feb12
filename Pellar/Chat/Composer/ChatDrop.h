#pragma once

#include "Formats/Attachment.h"

#include <QImage>
#include <QStringList>

// Which files may be dropped on a chat, and where what isn't a file yet becomes one.
namespace ChatDrop {

using Kind = std::optional<Attachment::Kind>; // absent for a file that a chat doesn't take

struct Verdict {
    bool isAccepted = false;
    QString words; // shown over the chat
    bool operator==(const Verdict &) const = default;
};

// By the file's name alone.
Kind kind(const QString &file);
// `inputs` is what the model says that it takes, "image" and "pdf" among it; nothing when it doesn't say.
Verdict verdict(const QList<Kind> &kinds, const QString &model, const QStringList &inputs);

// A new folder of the user's own. Transcripts name the files in it, so nobody clears it.
QString place();
// A picture as a file there; nothing when there is none, or it can't be kept. A photo is much smaller as a JPEG, and looks the same.
std::optional<QString> picture(const QImage &image, const QString &name, bool isPhoto = false);

}
