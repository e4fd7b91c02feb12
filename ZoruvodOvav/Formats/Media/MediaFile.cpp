#include "Formats/Media/MediaFile.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Programs/Programs.h"

#include <QFileInfo>
#include <cmath>

using namespace std::chrono_literals;
using JsonObject::integer, JsonObject::list, JsonObject::number, JsonObject::object, JsonObject::text;

static Failure unreadable(const QFileInfo &file)
{
    return Failure(file.fileName() + " can't be read as sound or film.");
}

// The programs would look for sound in it to its end, however far that is.
static bool beginsEmpty(const QString &path)
{
    QFile file(path);
    const QByteArray begin = file.open(QIODevice::ReadOnly) ? file.read(65536) : QByteArray();
    return std::ranges::all_of(begin, [](char byte) { return byte == 0; });
}

QStringList MediaFile::input(const QString &file)
{
    const QFileInfo info(file);
    if (!info.isFile() || beginsEmpty(file))
        throw unreadable(info);
    return {"-protocol_whitelist", "file,pipe", "-format_whitelist",
        "aac,ac3,aiff,amr,amrnb,amrwb,ape,asf,au,avi,caf,eac3,flac,flv,matroska,webm,mov,mp4,m4a,3gp,3g2,mj2,mp3,mpeg,mpegts,mpegvideo,ogg,"
        "tta,w64,wav,wv",
        "-i", "file:" + file};
}

static double seconds(const Json &of)
{
    return text(of, "duration").value_or("0").toDouble();
}

// "00:01:02.500000000", as some kinds of file have it
static double secondsTagged(const Json &stream)
{
    double seconds = 0;
    for (const QString &part : text(object(stream, "tags"), "DURATION").value_or("").split(':'))
        seconds = seconds * 60 + part.toDouble();
    return seconds;
}

static bool isTurned(const Json &stream)
{
    double angle = text(object(stream, "tags"), "rotate").value_or("0").toDouble();
    for (const Json &data : list(stream, "side_data_list"))
        angle = number(data, "rotation").value_or(angle);
    return std::lround(angle / 90) % 2 != 0;
}

// Some films have dots that aren't square.
static QSize shownSize(const Json &stream)
{
    const QStringList shape = text(stream, "sample_aspect_ratio").value_or("1:1").split(':');
    const double wide = shape.first().toDouble() / shape.last().toDouble();
    const QSize size(int(std::lround(integer(stream, "width").value_or(0) * (wide > 0 && std::isfinite(wide) ? wide : 1))),
        int(integer(stream, "height").value_or(0)));
    return isTurned(stream) ? size.transposed() : size;
}

MediaFile::Facts MediaFile::facts(const QString &file)
{
    const ProgramResult result = Programs::run({.program = "ffprobe",
                                                   .arguments = QStringList{"-loglevel", "error", "-of", "json", "-show_entries",
                                                                    "format=duration:stream=codec_type,width,height,duration,"
                                                                    "sample_aspect_ratio:stream_disposition=attached_pic:stream_tags="
                                                                    "rotate,DURATION:stream_side_data=rotation"} +
                                                       input(file)},
        {.time = 10s});
    const Json said = JsonText::read(result.output).value_or(Json());
    if (!result.succeeded() || list(said, "streams").empty())
        throw unreadable(QFileInfo(file));
    Facts facts{.seconds = seconds(object(said, "format"))};
    for (const Json &stream : list(said, "streams")) {
        const QString kind = text(stream, "codec_type").value_or("");
        facts.hasSound = facts.hasSound || kind == "audio";
        const bool isCover = integer(object(stream, "disposition"), "attached_pic") == 1;
        if (kind != "video" || isCover || facts.picture)
            continue;
        facts.picture = shownSize(stream);
        facts.pictureSeconds = std::max(seconds(stream), secondsTagged(stream));
    }
    if (facts.pictureSeconds <= 0)
        facts.pictureSeconds = facts.seconds;
    return facts;
}
