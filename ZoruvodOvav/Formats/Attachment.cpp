#include "Formats/Attachment.h"

#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QFileInfo>

static QString mediaTypeOf(const QString &file)
{
    static const QHash<QString, QString> types{{"png", "image/png"}, {"jpg", "image/jpeg"}, {"jpeg", "image/jpeg"}, {"gif", "image/gif"},
        {"webp", "image/webp"}, {"pdf", "application/pdf"}};
    return types.value(QFileInfo(file).suffix().toLower());
}

bool Attachment::canAttach(const QString &file)
{
    return !mediaTypeOf(file).isEmpty();
}

Attachment Attachment::read(const QString &file)
{
    const QString shown = PathPattern::abbreviated(file), type = mediaTypeOf(file);
    if (type.isEmpty())
        throw Failure(shown + " can't be attached: only images (PNG, JPEG, GIF, WebP) and PDFs can.");
    const bool isPdf = type == "application/pdf";
    const qint64 most = isPdf ? 20'000'000 : 3'750'000, million = 1'000'000;
    const QFileInfo facts(file);
    if (facts.isFile() && facts.size() > most)
        throw Failure(
            QString("%1 is too large to attach (%2 MB; at most %3 MB for %4).")
                .arg(shown, QString::number(facts.size() / million), QString::number(most / million), isPdf ? "a PDF" : "an image"));
    try {
        if (const std::optional<QByteArray> data = Files::read(file, most))
            return {.path = shown, .kind = isPdf ? Kind::PDF : Kind::Image, .mediaType = type, .data = *data};
    } catch (const Failure &) {
    }
    throw Failure(shown + " can't be read.");
}
