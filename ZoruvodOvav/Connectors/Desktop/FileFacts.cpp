#include "Connectors/Desktop/FileFacts.h"

#include "Formats/Archive.h"
#include "Formats/Documents/PDFFile.h"
#include "Formats/Documents/XMLEvents.h"
#include "Formats/Media/MediaFile.h"
#include "Formats/PathPattern.h"
#include "Platform/FileOrigin.h"
#include "Platform/Json.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"

#include <QDateTime>
#include <QFileInfo>
#include <QImageReader>
#include <QLocale>
#include <QMimeDatabase>

using namespace std::chrono_literals;

// By what it is called in MIME types: their beginnings.
static const QMap<QString, QStringList> &typesByKind()
{
    static const QMap<QString, QStringList> types{
        {"app", {"application/x-desktop", "application/vnd.appimage", "application/x-iso9660-appimage", "application/vnd.flatpak"}},
        {"audio", {"audio/"}},
        {"folder", {"inode/directory"}},
        {"image", {"image/"}},
        {"movie", {"video/"}},
        {"pdf", {"application/pdf"}},
        {"presentation",
            {"application/vnd.oasis.opendocument.presentation", "application/vnd.ms-powerpoint",
                "application/vnd.openxmlformats-officedocument.presentationml", "application/vnd.apple.keynote"}},
        {"spreadsheet",
            {"application/vnd.oasis.opendocument.spreadsheet", "application/vnd.ms-excel",
                "application/vnd.openxmlformats-officedocument.spreadsheetml", "application/vnd.apple.numbers", "text/csv"}},
        {"text", {"text/"}},
    };
    return types;
}

const QStringList &FileFacts::kinds()
{
    static const QStringList kinds = typesByKind().keys();
    return kinds;
}

bool FileFacts::isKind(const QString &path, const QString &kind)
{
    static const QMimeDatabase database;
    const QFileInfo file(path);
    const QMimeType type = database.mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    const QStringList names = QStringList{type.name()} + type.allAncestors();
    return std::ranges::any_of(typesByKind().value(kind),
        [&](const QString &wanted) { return std::ranges::any_of(names, [&](const QString &name) { return name.startsWith(wanted); }); });
}

namespace {

struct Facts {
    QString title;
    QStringList authors;
    QSize size; // in pixels
    std::optional<double> seconds;
    int pages = 0;
};

}

static Facts ofPDF(const QString &path)
{
    const PDFFile::Facts found = PDFFile(path).facts().value_or(PDFFile::Facts());
    Facts facts{.title = found.title.simplified(), .pages = int(found.pages.size())};
    if (const QString author = found.author.simplified(); !author.isEmpty())
        facts.authors.append(author);
    return facts;
}

static Facts ofOfficeDocument(const QString &path)
{
    Facts facts;
    const QStringList parts{"docProps/core.xml", "docProps/app.xml", "meta.xml"};
    for (const QByteArray &part : Archive::files(
             path, [&](const QString &name) { return parts.contains(name); }, 1'000'000)) {
        QString element, text;
        readXML(part, [&](const XMLEvent &event) {
            if (event.kind == XMLEvent::Kind::Start) {
                element = event.name.toString();
                text.clear();
                if (element == u"meta:document-statistic")
                    facts.pages = event.attribute(u"meta:page-count").value_or("").toInt();
            } else if (event.kind == XMLEvent::Kind::Text) {
                text += event.text;
            } else if (event.name == element) {
                const QString value = text.simplified();
                if (element == u"dc:title")
                    facts.title = value;
                else if ((element == u"dc:creator" || element == u"meta:initial-creator") && !value.isEmpty() &&
                    !facts.authors.contains(value))
                    facts.authors.append(value);
                else if (element == u"Pages")
                    facts.pages = value.toInt();
            }
        });
    }
    return facts;
}

static Facts ofFilm(const QString &path)
{
    const ProgramResult result =
        Programs::run({.program = "ffprobe",
                          .arguments = QStringList{"-v", "error", "-select_streams", "v:0", "-show_entries",
                                           "stream=width,height:format=duration:format_tags=title,artist", "-of", "json"} +
                              MediaFile::input(path)},
            {.time = 20s, .output = 100'000});
    const Json found = JsonText::read(result.output).value_or(Json());
    const Json &format = JsonObject::object(found, "format");
    Facts facts{.title = JsonObject::text(JsonObject::object(format, "tags"), "title").value_or("").simplified()};
    if (const QString artist = JsonObject::text(JsonObject::object(format, "tags"), "artist").value_or("").simplified(); !artist.isEmpty())
        facts.authors.append(artist);
    bool isNumber = false;
    if (const double seconds = JsonObject::text(format, "duration").value_or("").toDouble(&isNumber); isNumber)
        facts.seconds = seconds;
    for (const Json &stream : JsonObject::list(found, "streams"))
        facts.size = QSize(JsonObject::integer(stream, "width").value_or(0), JsonObject::integer(stream, "height").value_or(0));
    return facts;
}

static Facts inside(const QString &path, const QMimeType &type)
{
    const QString name = type.name();
    if (name == "application/pdf")
        return ofPDF(path);
    if (name.startsWith("image/")) {
        QImageReader reader(path);
        const bool isTurned = reader.transformation() & QImageIOHandler::TransformationRotate90;
        return {.size = isTurned ? reader.size().transposed() : reader.size()};
    }
    if (name.startsWith("audio/") || name.startsWith("video/"))
        return ofFilm(path);
    if (type.inherits("application/zip") || name.startsWith("application/vnd.oasis") || name.startsWith("application/vnd.openxml"))
        return ofOfficeDocument(path);
    return {};
}

static QString length(double exact)
{
    const qint64 seconds = std::llround(exact);
    const QString rest = QString::asprintf("%02d", int(seconds % 60));
    if (exact < 3600)
        return QString::number(seconds / 60) + ':' + rest;
    return QString::number(seconds / 3600) + ':' + QString::asprintf("%02d", int(seconds / 60 % 60)) + ':' + rest;
}

QString FileFacts::told(const QString &path)
{
    const QFileInfo file(path);
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file);
    Facts facts;
    if (file.isFile())
        troubleWith([&] { facts = inside(path, type); }); // what can't be read is left out
    throwIfCancelled();

    QStringList lines{PathPattern::abbreviated(path)};
    const auto add = [&](const QString &name, const QString &value) {
        if (!value.isEmpty())
            lines.append("- " + name + ": " + Text::shortened(value, 2000));
    };
    const auto when = [](const QDateTime &time) { return time.isValid() ? Text::partsOfTime(time, "yMMMdjmm") : ""; };
    add("kind", type.comment());
    if (file.isFile())
        add("size", QLocale().formattedDataSize(file.size(), 1, QLocale::DataSizeSIFormat));
    add("title", facts.title);
    add("by", facts.authors.join(", "));
    add("made", when(file.birthTime()));
    add("changed", when(file.lastModified()));
    if (!facts.size.isEmpty())
        add("picture", QString("%1 × %2 pixels").arg(facts.size.width()).arg(facts.size.height()));
    if (facts.seconds)
        add("length", length(*facts.seconds));
    if (facts.pages > 0)
        add("pages", QString::number(facts.pages));
    add("downloaded from", FileOrigin::of(path));
    return lines.join('\n');
}
