/*
 * Turns a turn's attachments into Base64 PNG texts, one for each picture or PDF page. pages()
 * walks the attachments, refuses the whole set once it exceeds the room left, and queues a task
 * for each image. picture() and page() check their source and hand encoded() a way to draw it,
 * which encoded() calls at falling sizes until the PNG is small enough.
 */
#include "Providers/Cloud/CloudAttachments.h"

#include "Formats/Documents/PDFFile.h"
#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Gate.h"
#include "Platform/Task.h"
#include "Providers/Cloud/CloudTurn.h"

#include <QBuffer>
#include <QPainter>
#include <vector>

static Failure unusable()
{
    return Failure("Use a readable still image or unlocked PDF with at most 12 pages per Cloud turn.");
}

// The largest PNG of the picture that is small enough to send. `draw` gives it in the size that it is asked for; `grows` says whether it
// can be drawn larger than it is.
static QString encoded(QSizeF size, bool grows, const std::function<QImage(const QSize &)> &draw)
{
    const double longer = std::max(size.width(), size.height());
    if (!(std::min(size.width(), size.height()) > 0) || !(longer <= 100'000))
        throw Failure("Invalid attachment dimensions.");
    // Each pass draws from the source again, so a smaller try doesn't inherit the blur of a larger
    // one. A page of 595 × 842 is first drawn at 1085 × 1536.
    for (const int edge : {1536, 1024, 768, 512, 384, 256, 192}) {
        throwIfCancelled();
        const int target = grows ? edge : std::min(edge, int(longer));
        // The fraction is cut off, so a very thin picture could get a side of 0; expandedTo keeps
        // it at 1 pixel or more.
        const QSize pixels = QSize(size.width() / longer * target, size.height() / longer * target).expandedTo({1, 1});
        QImage bitmap(pixels, QImage::Format_RGB32);
        // The bitmap has no alpha channel, so transparent parts of the drawing come out white.
        bitmap.fill(Qt::white);
        QPainter(&bitmap).drawImage(QRect({}, pixels), draw(pixels));
        QByteArray png;
        QBuffer buffer(&png);
        buffer.open(QIODevice::WriteOnly);
        // Measured: packed a little less tightly, a photograph takes a third of the time and 5 % more room.
        if (bitmap.save(&buffer, "PNG", 50) && png.size() <= 140'000)
            return QString::fromLatin1(png.toBase64());
    }
    throw Failure("This attachment couldn’t be prepared for Pellar Cloud.");
}

static QString picture(const QByteArray &data)
{
    const QSize size = ImageMarkup::size(data).value_or(QSize());
    // Both limits are needed: 16,000 × 3,000 passes the side limit but has 48 million pixels and
    // is refused.
    if (size.isEmpty() || std::max(size.width(), size.height()) > 16'384 || qint64(size.width()) * size.height() > 40'000'000)
        throw unusable();
    const QImage image = ImageMarkup::only(data, 1536);
    if (image.isNull())
        throw unusable();
    return encoded(
        image.size(), false, [&](const QSize &pixels) { return image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation); });
}

static QString page(const PDFFile &document, int number, const QSizeF &size)
{
    if (size.isEmpty())
        throw unusable();
    return encoded(size, true, [&](const QSize &pixels) {
        const QImage picture = document.picture(number, pixels);
        if (picture.isNull())
            throw unusable();
        return picture;
    });
}

QStringList CloudAttachments::pages(const QList<Attachment> &attachments)
{
    // Static, so calls that run at the same time share this one gate.
    static CountingGate few(6); // a large photograph takes 160 MB while it is read
    std::vector<Task<QString>> made;
    // The work is captured by value because it may run after the loop has moved on to another
    // attachment.
    const auto make = [&](auto work) { made.emplace_back([work] { return few.run(work); }); };
    for (const Attachment &attachment : attachments) {
        // `made` holds one task for each result so far: after one image and a three-page PDF, the
        // room is mostPictures less 4.
        const int room = CloudTurn::mostPictures - int(made.size());
        if (room <= 0)
            throw unusable();
        if (attachment.kind == Attachment::Kind::Image) {
            make([data = attachment.data] { return picture(data); });
            continue;
        }
        const PDFFile document(attachment.data);
        const QList<QSizeF> sizes = document.facts().value_or(PDFFile::Facts()).pages;
        if (sizes.isEmpty() || sizes.size() > room)
            throw unusable();
        for (int number = 0; number < sizes.size(); ++number)
            make([document, number, size = sizes[number]] { return page(document, number, size); });
    }
    QStringList pages;
    // Results are collected in the order of queueing, whichever task finishes first, so pages keep
    // their order.
    for (Task<QString> &task : made)
        pages.append(task.get());
    return pages;
}
