#include "Chat/Dragged.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImage>
#include <QUrl>

static const QString pdf = "application/pdf";

static QStringList filesOn(const QMimeData &dragged)
{
    QStringList files;
    for (const QUrl &address : dragged.urls())
        if (address.isLocalFile())
            files.append(address.toLocalFile());
    return files;
}

// The file that a chat can take in place of this one.
static std::optional<QString> attachable(const QString &file)
{
    if (Attachment::canAttach(file))
        return file;
    if (ChatDrop::kind(file) != Attachment::Kind::Image)
        return {};
    try {
        return ChatDrop::picture(Files::read(file).value_or(QByteArray()), QFileInfo(file).completeBaseName());
    } catch (const Failure &) {
        return {};
    }
}

static std::optional<QString> picture(const QMimeData &dragged)
{
    QByteArray data;
    QBuffer buffer(&data);
    dragged.imageData().value<QImage>().save(&buffer, "PNG");
    return ChatDrop::picture(data, "Dropped image");
}

static std::optional<QString> document(const QMimeData &dragged)
{
    try {
        const QString file = ChatDrop::place() + "/Dropped.pdf";
        Files::write(file, dragged.data(pdf));
        return file;
    } catch (const Failure &) {
        return {};
    }
}

QList<ChatDrop::Kind> Dragged::kinds(const QMimeData &dragged)
{
    QList<ChatDrop::Kind> kinds;
    for (const QString &file : filesOn(dragged))
        kinds.append(ChatDrop::kind(file));
    if (kinds.isEmpty() && dragged.hasImage())
        kinds.append(Attachment::Kind::Image);
    else if (kinds.isEmpty() && dragged.hasFormat(pdf))
        kinds.append(Attachment::Kind::PDF);
    return kinds;
}

QStringList Dragged::files(const QMimeData &dragged)
{
    QList<std::optional<QString>> found;
    for (const QString &file : filesOn(dragged))
        found.append(attachable(file));
    if (found.isEmpty() && dragged.hasImage())
        found.append(picture(dragged));
    else if (found.isEmpty() && dragged.hasFormat(pdf))
        found.append(document(dragged));
    QStringList files;
    for (const std::optional<QString> &file : found)
        if (file)
            files.append(*file);
    return files;
}
