/*
 * Checks a picture that a call names, and reads it later for measuring or sending. named() judges
 * folder, type, permission and presence without loading the picture. size(), toChange() and
 * toKeepTo() each load it afresh, so a file that vanishes in between makes them throw.
 */
#include "MediaTools/InputPicture.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Tools/Shared/ImageTools.h"

#include <QFileInfo>

static constexpr qsizetype largeFile = 500'000;
static constexpr int largeEdge = 1024;

InputPicture InputPicture::named(const QString &name, const ToolContext &context)
{
    static const QMap<QString, QString> types{{"png", "image/png"}, {"jpg", "image/jpeg"}, {"jpeg", "image/jpeg"}, {"webp", "image/webp"}};
    const QString path = PathPattern::resolved(name, context.folder), ending = QFileInfo(path).suffix().toLower();
    if (!ImageTools::isInFolders(path, context))
        throw Failure(name + " is outside this session's folder: copy the picture in first.");
    if (!types.contains(ending))
        throw Failure(
            name + " isn't a png, jpeg or webp picture" + (ending == "svg" ? " (an svg can't be changed or used as a reference)." : "."));
    // This comes before the test for the file, so a path that may not be read gets the same answer
    // whether or not a picture is there.
    if (!ImageTools::mayRead(context)(path))
        throw Failure(name +
            " can't be sent to the maker of the model: reading it is asked about each time. Look at it with view_image first; it can be "
            "sent "
            "once the user always allows that.");
    if (const QFileInfo file(path); !file.isFile() || !file.isReadable())
        throw Failure("There's no picture at " + name + '.');
    return {path, types[ending]};
}

std::optional<QSize> InputPicture::size() const
{
    return ImageMarkup::size(read().data);
}

ImageInput InputPicture::read() const
{
    constexpr qint64 largest = 200'000'000;
    try {
        if (const std::optional<QByteArray> data = Files::read(path, largest)) {
            const std::optional<ImageMarkup::Compact> upright = ImageMarkup::upright(*data); // marks are drawn for what is shown
            // Without an upright copy the bytes go out as they are, with the type taken from the
            // file's ending.
            return upright ? ImageInput{fileName(), upright->mediaType, upright->data} : ImageInput{fileName(), mediaType, *data};
        }
    } catch (const Failure &) {
        // the same sentence for each reason
    }
    throw Failure("There's no picture at " + PathPattern::abbreviated(path) + '.');
}

ImageInput InputPicture::toChange() const
{
    ImageInput picture = read();
    if (picture.data.size() <= largeFile)
        return picture;
    // The compact copy is used only if it is smaller: 600,000 bytes that came out as 650,000 would
    // be sent unchanged.
    if (const auto compact = ImageMarkup::compact(picture.data, 0.92); compact && compact->data.size() < picture.data.size())
        return {fileName(), compact->mediaType, compact->data};
    return picture;
}

ImageInput InputPicture::toKeepTo() const
{
    ImageInput picture = read();
    const std::optional<QSize> size = ImageMarkup::size(picture.data);
    // Passing either limit is enough: 2000 by 800 pixels is reduced even at 300,000 bytes. A
    // picture that can't be measured goes as it is.
    if (!size || (std::max(size->width(), size->height()) <= largeEdge && picture.data.size() <= largeFile))
        return picture;
    if (const std::optional<QByteArray> preview = ImageMarkup::preview(picture.data, largeEdge))
        return {fileName(), "image/jpeg", *preview};
    return picture;
}
