#include "Chat/Composer/ChatDrop.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/ThisProgram.h"

#include <QImage>
#include <QMimeDatabase>
#include <QUuid>

ChatDrop::Kind ChatDrop::kind(const QString &file)
{
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    if (type.inherits("application/pdf"))
        return Attachment::Kind::PDF;
    return type.name().startsWith("image/") ? Kind(Attachment::Kind::Image) : std::nullopt;
}

ChatDrop::Verdict ChatDrop::verdict(const QList<Kind> &kinds, const QString &model, const QStringList &inputs)
{
    const auto takes = [&](const QString &input) { return inputs.isEmpty() || inputs.contains(input, Qt::CaseInsensitive); };
    if (kinds.isEmpty())
        return {false, "There's nothing here to add to the chat."};
    if (kinds.contains(std::nullopt))
        return {false, "Only images and PDFs can be added to a chat."};
    if (kinds.contains(Attachment::Kind::Image) && !takes("image"))
        return {false, model + " doesn't take images."};
    if (kinds.contains(Attachment::Kind::PDF) && !takes("pdf"))
        return {false, model + " doesn't take PDFs."};
    if (kinds.size() > 1)
        return {true, "Drop to add " + QString::number(kinds.size()) + " files to the chat"};
    return {true, kinds.first() == Attachment::Kind::PDF ? "Drop to add this PDF to the chat" : "Drop to add this image to the chat"};
}

QString ChatDrop::place()
{
    const QString folder = ThisProgram::privateFolder() + "/PellarDropped/" + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    Files::makeFolder(folder);
    return folder;
}

std::optional<QString> ChatDrop::picture(const QImage &image, const QString &name, bool isPhoto)
{
    if (image.isNull())
        return {};
    try {
        const QString file = place() + '/' + (name.isEmpty() ? "Image" : name) + (isPhoto ? ".jpg" : ".png");
        return image.save(file, nullptr, isPhoto ? 95 : -1) ? std::optional(file) : std::nullopt;
    } catch (const Failure &) {
        return {};
    }
}
