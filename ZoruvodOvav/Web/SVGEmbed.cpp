#include "Web/SVGEmbed.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Web/SVGPicture.h"
#include "Web/WebAddress.h"

#include <QDir>
#include <QRegularExpression>

// The picture that a link leads to, as an address that holds it.
static QString dataOf(const QString &link, const QString &from, const QString &within, const QString &name)
{
    const auto fail = [&](const char *why) { throw Failure(name + " links to " + link + why); };
    QString path = QDir::cleanPath(from + '/' + WebAddress::decoded(link).value_or(link));
    while (path.startsWith("/../"))
        path.remove(0, 3); // there is nothing above the root
    if (path == within || !Files::isAtOrIn(path, within) || !Files::isAtOrIn(Files::resolved(path), Files::resolved(within)))
        fail(", which is outside the creation's folder.");
    std::optional<QByteArray> file;
    try {
        file = Files::read(path);
    } catch (const Failure &) {
    }
    if (!file)
        fail(", which isn't there.");
    const std::optional<ImageMarkup::Compact> picture = ImageMarkup::compact(*file, 0.9);
    if (!picture)
        fail(", which isn't a picture.");
    return "data:" + picture->mediaType + ";base64," + picture->data.toBase64();
}

QString SVGEmbed::embedded(const QString &text, const QString &from, const QString &within, const QString &name)
{
    static const QRegularExpression imageTag("<image\\b[^>]*>"), linkStart("(?:xlink:)?href\\s*=\\s*([\"'])");
    QString result;
    qsizetype copied = 0; // the text up to here is in the result
    for (auto tags = imageTag.globalMatch(text); tags.hasNext();) {
        const QRegularExpressionMatch tag = tags.next();
        const QString inside = tag.captured();
        qsizetype at = 0;
        for (auto start = linkStart.match(inside); start.hasMatch(); start = linkStart.match(inside, at)) {
            at = start.capturedEnd();
            const qsizetype end = inside.indexOf(start.captured(1), at);
            const QString link = inside.mid(at, std::max(end - at, qsizetype(0)));
            if (end < 0 || link.contains('\n'))
                continue;
            if (!link.isEmpty() && !link.contains(':')) {
                result.append(QStringView(text).mid(copied, tag.capturedStart() + at - copied)).append(dataOf(link, from, within, name));
                copied = tag.capturedStart() + end;
            }
            at = end + 1;
        }
    }
    return result.append(QStringView(text).mid(copied));
}

std::optional<QString> SVGEmbed::embed(const QString &from, const QString &to, const QString &within)
{
    const QStringList names = SVGPicture::files(from);
    if (names.isEmpty())
        return QDir(from).dirName() + " has no SVG files in it yet.";
    try {
        Files::makeFolder(to);
        for (const QString &name : names) {
            const QString text = Files::existingText(from + '/' + name);
            Files::write(to + '/' + name, embedded(text, from, within, name).toUtf8());
        }
    } catch (const Failure &failure) {
        return failure.message();
    }
    for (const QString &copy : QDir(to).entryList({"*.svg"}, QDir::Files | QDir::Hidden))
        if (!names.contains(copy)) {
            QFile::remove(to + '/' + copy);
            QFile::remove(to + '/' + copy.chopped(3) + "jpg"); // what was drawn of it
        }
    return {};
}
