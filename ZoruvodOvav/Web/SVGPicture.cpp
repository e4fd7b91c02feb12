#include "Web/SVGPicture.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Files.h"
#include "Web/OffscreenPage.h"

#include <QDir>
#include <QRegularExpression>
#include <cmath>

using namespace std::chrono_literals;

static constexpr double longestEdge = 8192;

QStringList SVGPicture::files(const QString &folder)
{
    QStringList names = QDir(folder).entryList({"*.svg"}, QDir::Files);
    names.sort();
    return names;
}

static std::optional<QString> attribute(const QString &tag, const QString &name)
{
    const auto match = QRegularExpression("\\s" + name + "\\s*=\\s*[\"']([^\"']*)[\"']").match(tag);
    return match.hasMatch() ? std::optional(match.captured(1)) : std::nullopt;
}

static std::optional<double> number(const QString &text)
{
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

QSizeF SVGPicture::size(const QString &text)
{
    static const QRegularExpression separators("[ ,]");
    const qsizetype start = text.indexOf("<svg"), end = start < 0 ? start : text.indexOf('>', start);
    const QString tag = end < 0 ? QString() : text.mid(start, end - start);

    QList<double> box;
    for (const QString &piece : attribute(tag, "viewBox").value_or(QString()).split(separators, Qt::SkipEmptyParts))
        if (const std::optional<double> value = number(piece))
            box.append(*value);
    if (box.size() == 4 && box[2] > 0 && box[3] > 0)
        return {box[2], box[3]};

    const std::optional<double> width = number(attribute(tag, "width").value_or(QString()).remove("px"));
    const std::optional<double> height = number(attribute(tag, "height").value_or(QString()).remove("px"));
    return width > 0.0 && height > 0.0 ? QSizeF(*width, *height) : QSizeF(1024, 1024);
}

static int pixels(double length)
{
    return int(std::lround(length));
}

QByteArray SVGPicture::picture(const QString &file, const QString &readingFrom, int edge, const QRectF &region,
    const std::function<bool(const QString &file)> &mayShow)
{
    const std::optional<QString> text = Files::textIfReadable(file);
    if (!text || !text->contains("<svg"))
        throw SVGPictureError::notAnSVG;
    const QSizeF natural = size(*text);
    const double scale = std::min(longestEdge / std::max(natural.width(), natural.height()),
        edge / std::max(natural.width() * region.width(), natural.height() * region.height()));
    const QSize whole(std::max(1, pixels(natural.width() * scale)), std::max(1, pixels(natural.height() * scale)));
    const QRect shown(pixels(region.x() * whole.width()), pixels(region.y() * whole.height()),
        std::max(1, pixels(region.width() * whole.width())), std::max(1, pixels(region.height() * whole.height())));

    const QString drawing = Files::resolved(file);
    const auto mayRead = [fence = OffscreenPage::within(readingFrom, file), drawing, mayShow](const QUrl &url) {
        const QString path = Files::resolved(url.toLocalFile());
        return fence(url) && (!mayShow || !url.isLocalFile() || path == drawing || mayShow(path));
    };
    OffscreenPage page(
        {.size = whole, .mayLoad = mayRead, .mayOpen = [mayRead](const QUrl &url, bool) { return mayRead(url); }, .runsScripts = false});
    if (!page.load(QUrl::fromLocalFile(drawing), 20s))
        throw SVGPictureError::timedOut;
    // Where it can't be read any further, the engine writes so into the picture.
    if (const QString error = page.evaluate("document.querySelector('parsererror div')?.textContent").toString(); !error.isEmpty())
        throw Failure("It isn't well-formed XML: " + error.trimmed());
    // A drawing with a size of its own would only fill a corner.
    page.evaluate(QString("{ const svg = document.documentElement;\n"
                          "if (!svg.hasAttribute('viewBox')) svg.setAttribute('viewBox', '0 0 %1 %2');\n"
                          "for (const side of ['width', 'height']) svg.style.setProperty(side, '100%', 'important'); }")
                      .arg(natural.width())
                      .arg(natural.height()));
    sleepFor(200ms);
    const std::optional<QByteArray> picture = ImageMarkup::preview(page.picture().copy(shown), std::max(shown.width(), shown.height()));
    if (!picture)
        throw SVGPictureError::notDrawn;
    return *picture;
}

std::optional<QString> SVGPicture::drawAll(const QString &folder)
{
    const QStringList names = files(folder);
    if (names.isEmpty())
        return QDir(folder).dirName() + " has no SVG files in it yet.";
    for (const QString &name : names) {
        const QString file = folder + '/' + name;
        try {
            const QSizeF natural = size(Files::textIfReadable(file).value_or(QString()));
            const int edge = std::min(std::max(natural.width(), natural.height()), longestEdge);
            Files::write(file.chopped(3) + "jpg", picture(file, folder, edge));
        } catch (const Failure &failure) {
            return name + " couldn't be drawn as a picture: " + failure.message();
        }
    }
    return {};
}
