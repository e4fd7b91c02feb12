#pragma once

#include "Formats/Attachment.h"
#include "Platform/Observed.h"

#include <QImage>
#include <QStringList>
#include <QtQml/qqmlregistration.h>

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
// A picture as a PNG file there; nothing when there is none, or it can't be kept.
std::optional<QString> picture(const QImage &image, const QString &name);

}

// Files that were dropped on a transcript, on their way to the composer.
class DroppedFiles : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(int, number) // grows with each batch, also with one that is the same as the last
    Q_PROPERTY(QStringList files READ files NOTIFY numberChanged)

public:
    const QStringList &files() const { return files_; }
    Q_INVOKABLE void take(const QStringList &files)
    {
        if (files.isEmpty())
            return;
        files_ = files;
        set_number(number() + 1);
    }

private:
    QStringList files_;
};
