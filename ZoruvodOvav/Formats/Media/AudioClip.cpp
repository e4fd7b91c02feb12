#include "Formats/Media/AudioClip.h"

#include "Formats/Media/MediaEncoder.h"
#include "Formats/Media/MediaFile.h"
#include "Formats/Media/SoundReader.h"
#include "Formats/Media/VideoClip.h"
#include "Platform/Failure.h"
#include "Platform/Task.h"
#include "Platform/UnfinishedFile.h"

#include <QFileInfo>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <list>
#include <vector>

using VideoClip::Heard;

static constexpr int rate = SoundReader::mixingRate;
static constexpr int soundless = -50; // dB

double AudioClip::seconds(const QString &file)
{
    const MediaFile::Facts facts = MediaFile::facts(file);
    if (!facts.hasSound)
        throw Failure(QFileInfo(file).fileName() + " has no sound in it.");
    return facts.seconds;
}

namespace {

// How loud something is at a moment, as a factor. In between it changes evenly.
struct Point {
    double time;
    double volume;
};
using Curve = QList<Point>;

// A file that is heard from one moment of the mix to another.
struct Part {
    QString file;
    double from;
    double to;
    Curve volume;
};

}

static double factor(double decibels)
{
    return std::pow(10, decibels / 20);
}

static double volumeAt(double time, const Curve &curve)
{
    const auto next = std::ranges::lower_bound(curve, time, {}, &Point::time);
    if (next == curve.end() || next == curve.begin())
        return time <= 0 ? curve.first().volume : 0;
    const Point &before = *(next - 1);
    return before.time < next->time ? before.volume + (time - before.time) * (next->volume - before.volume) / (next->time - before.time)
                                    : next->volume;
}

// All are listened to at once, so that the mix can begin soon.
static QList<Heard> listened(const QStringList &files)
{
    QList<Heard> heard(files.size());
    Heard *const results = heard.data();
    std::atomic<int> next = 0;
    const auto work = [&] {
        for (int at; (at = next++) < files.size();) {
            SoundReader sound(files[at]);
            results[at] = VideoClip::heard(sound);
        }
    };
    std::vector<Task<void>> tasks;
    for (int at = 0; at < std::min<qsizetype>(files.size(), 4); ++at)
        tasks.emplace_back(work);
    for (Task<void> &task : tasks)
        task.get();
    return heard;
}

// Of the voices as they will be heard: as loud as most of them.
static double levelOf(const QList<Heard> &voices, const QList<double> &gains)
{
    QList<double> levels;
    for (qsizetype at = 0; at < voices.size(); ++at)
        if (voices[at].loudness && voices[at].loudness->level + gains[at] > soundless)
            levels.append(voices[at].loudness->level + gains[at]);
    std::ranges::sort(levels);
    return levels.isEmpty() ? -20 : levels[levels.size() / 2];
}

// Louder before and after the voices than under them.
static Curve musicCurve(double voiceLevel, double voiceEnd, const std::optional<VideoClip::Loudness> &music)
{
    const VideoClip::Loudness known = music.value_or(VideoClip::Loudness{-16, -1});
    const double most = std::clamp(-1 - known.peak, 0.0, 6.0);
    const auto below = [&](double decibels) { return factor(std::min(voiceLevel - decibels - known.level, most)); };
    const double bed = below(6), duck = below(18), end = voiceEnd;
    return {{0, bed}, {1.7, bed}, {2.5, duck}, {end + 0.2, duck}, {end + 1.2, bed}, {end + 2, bed}, {end + 4, 0}};
}

// One time through the music, faded into those before and after it.
static Part copyOfMusic(const QString &file, double from, double to, double fade, bool isFirst, bool isLast, const Curve &curve)
{
    QList<double> times{from, to};
    const auto add = [&](double time) {
        if (time > from && time < to)
            times.append(time);
    };
    for (const Point &point : curve)
        add(point.time);
    for (double time = from; time < to; time += 0.25)
        if (time - from < fade || to - time < fade)
            add(time);
    add(from + fade);
    add(to - fade);
    std::ranges::sort(times);
    Part part{file, from, to, {}};
    for (const double time : times) {
        const double in = isFirst ? 1 : (time - from) / fade, out = isLast ? 1 : (to - time) / fade;
        part.volume.append({time, volumeAt(time, curve) * std::clamp(std::min(in, out), 0.0, 1.0)});
    }
    return part;
}

static QList<Part> musicParts(const QString &file, double voiceLevel, double voiceEnd)
{
    const Heard music = listened({file}).first();
    if (music.seconds <= 1)
        throw Failure(QFileInfo(file).fileName() + " is too short to play under anything.");
    const Curve curve = musicCurve(voiceLevel, voiceEnd, music.loudness);
    const double end = voiceEnd + 4, fade = std::min(0.25 * music.seconds, 1.5);
    QList<Part> parts;
    for (double from = 0; from < end - 0.05;) {
        const double to = std::min(from + music.seconds, end);
        const bool isLast = from + music.seconds >= end;
        parts.append(copyOfMusic(file, from, to, fade, parts.isEmpty(), isLast, curve));
        from = isLast ? to : to - fade;
    }
    return parts;
}

namespace {

// A part while it is heard.
class Playing {
public:
    explicit Playing(const Part &part) :
        part_(part), sound_(part.file, SoundReader::Form::ForMixing), at_(std::llround(part.from * rate)),
        end_(std::llround(part.to * rate))
    {
    }

    bool isOver() const { return at_ >= end_; }

    // Adds what is heard of it to a piece of the mix, which has two channels.
    void addTo(QList<float> &mix, qint64 begin)
    {
        const qint64 to = std::min<qint64>(begin + mix.size() / 2, end_);
        if (at_ >= to)
            return;
        const QList<float> samples = sound_.read(to - at_);
        const int channels = sound_.channels();
        const float *sample = samples.constData();
        float *place = mix.data() + 2 * (at_ - begin);
        for (qsizetype moment = 0; moment < samples.size() / channels; ++moment, sample += channels) {
            const float volume = volumeAt(at_ + moment);
            *place++ += volume * sample[0]; // one channel alone is heard on both sides, as loud as it is
            *place++ += volume * sample[channels - 1];
        }
        at_ = to;
    }

private:
    float volumeAt(qint64 moment)
    {
        const Curve &curve = part_.volume;
        const double time = double(moment) / rate;
        while (next_ < curve.size() - 1 && curve[next_].time <= time)
            ++next_;
        const Point &from = curve[next_ - 1], &to = curve[next_];
        const double way = to.time > from.time ? std::clamp((time - from.time) / (to.time - from.time), 0.0, 1.0) : 1;
        return float(from.volume + way * (to.volume - from.volume));
    }

    const Part part_;
    SoundReader sound_;
    qint64 at_;
    const qint64 end_;
    qsizetype next_ = 1;
};

}

static void write(QList<Part> parts, double seconds, const QString &file)
{
    std::ranges::stable_sort(parts, {}, &Part::from);
    UnfinishedFile unfinished(file);
    MediaEncoder encoder(unfinished.path(), {"-f", "f32le", "-ar", QString::number(rate), "-ac", "2"}, {"-c:a", "aac", "-f", "ipod"},
        "The mix couldn't be written");
    std::list<Playing> playing;
    const qint64 end = std::llround(seconds * rate);
    constexpr qint64 piece = 8192, ahead = 2 * rate; // a file takes a moment to be opened
    for (qint64 at = 0; at < end; at += piece) {
        while (!parts.isEmpty() && parts.first().from * rate < at + ahead)
            playing.emplace_back(parts.takeFirst());
        QList<float> mix(2 * std::min(piece, end - at), 0);
        for (Playing &part : playing)
            part.addTo(mix, at);
        playing.remove_if([](const Playing &part) { return part.isOver(); });
        encoder.write(QByteArray(reinterpret_cast<const char *>(mix.constData()), mix.size() * qsizetype(sizeof(float))));
    }
    encoder.finish();
    unfinished.finish();
}

double AudioClip::mix(const QList<Recording> &voices, const std::optional<QString> &music, const QString &file)
{
    if (voices.isEmpty())
        throw Failure("There's nothing to mix.");
    QStringList files;
    for (const Recording &voice : voices)
        files.append(voice.file);
    const QList<Heard> heard = listened(files);
    QList<std::optional<VideoClip::Loudness>> loudness;
    for (const Heard &voice : heard)
        loudness.append(voice.loudness);
    const QList<double> gains = VideoClip::evening(loudness);

    QList<Part> parts;
    double at = music ? 2.5 : 0;
    for (qsizetype voice = 0; voice < voices.size(); ++voice) {
        const double end = at + heard[voice].seconds, volume = factor(gains[voice]), pause = voices[voice].pause;
        parts.append({files[voice], at, end, {{at, volume}, {end, volume}}});
        at = end;
        if (voice < voices.size() - 1 && !std::isnan(pause))
            at += std::clamp(pause, 0.0, 10.0);
    }
    if (music) {
        parts += musicParts(*music, levelOf(heard, gains), at);
        at += 4;
    }
    write(parts, at, file);
    return at;
}
