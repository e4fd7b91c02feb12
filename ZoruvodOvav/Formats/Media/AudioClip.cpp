#include "Formats/Media/AudioClip.h"

#include "Formats/Media/MediaEncoder.h"
#include "Formats/Media/SoundReader.h"
#include "Formats/Media/VideoClip.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Task.h"
#include "Platform/UnfinishedFile.h"

#include <QFileInfo>
#include <QTemporaryFile>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <list>
#include <unistd.h>
#include <vector>

static constexpr int rate = SoundReader::mixingRate;
static constexpr int soundless = -50; // dB

double AudioClip::seconds(const QString &file)
{
    return VideoClip::heard(file).seconds;
}

namespace {

// How loud something is at a moment, as a factor. In between it changes evenly.
struct Point {
    double time;
    double volume;
};
using Curve = QList<Point>;

// The samples of a recording. They lie in a file without a name, so that it is decoded once and fills no memory.
struct Sound {
    std::shared_ptr<QTemporaryFile> samples;
    int channels = 0;
    VideoClip::Heard heard{};
};

// A recording that is heard from one moment of the mix to another.
struct Part {
    Sound sound;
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

static Sound decoded(const QString &file, const QString &folder)
{
    SoundReader reader(file, SoundReader::Form::ForMixing);
    const auto samples = std::make_shared<QTemporaryFile>(folder + "/.mixing-XXXXXX");
    bool isGood = samples->open();
    const VideoClip::Heard heard = VideoClip::heard(reader, [&](const QList<float> &piece) {
        const qint64 bytes = piece.size() * qint64(sizeof(float));
        isGood = isGood && samples->write(reinterpret_cast<const char *>(piece.constData()), bytes) == bytes;
    });
    if (!isGood || !samples->flush())
        throw Failure("The mix couldn't be written: " + samples->errorString());
    return {samples, reader.channels(), heard};
}

// Several at once, so that the mix can begin soon.
static QList<Sound> decoded(const QStringList &files, const QString &folder)
{
    QList<Sound> sounds(files.size());
    Sound *const results = sounds.data();
    std::atomic<int> next = 0;
    const auto work = [&] {
        for (int at; (at = next++) < files.size();)
            results[at] = decoded(files[at], folder);
    };
    std::vector<Task<void>> tasks;
    for (int at = 0; at < std::min<qsizetype>(files.size(), 4); ++at)
        tasks.emplace_back(work);
    for (Task<void> &task : tasks)
        task.get();
    return sounds;
}

// Of the voices as they will be heard: as loud as most of them.
static double levelOf(const QList<std::optional<VideoClip::Loudness>> &voices, const QList<double> &gains)
{
    QList<double> levels;
    for (qsizetype at = 0; at < voices.size(); ++at)
        if (voices[at] && voices[at]->level + gains[at] > soundless)
            levels.append(voices[at]->level + gains[at]);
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
static Part copyOfMusic(const Sound &music, double from, double to, double fade, bool isFirst, bool isLast, const Curve &curve)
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
    Part part{music, from, to, {}};
    for (const double time : times) {
        const double in = isFirst ? 1 : (time - from) / fade, out = isLast ? 1 : (to - time) / fade;
        part.volume.append({time, volumeAt(time, curve) * std::clamp(std::min(in, out), 0.0, 1.0)});
    }
    return part;
}

static QList<Part> musicParts(const Sound &music, double voiceLevel, double voiceEnd)
{
    const double length = music.heard.seconds;
    const Curve curve = musicCurve(voiceLevel, voiceEnd, music.heard.loudness);
    const double end = voiceEnd + 4, fade = std::min(0.25 * length, 1.5);
    QList<Part> parts;
    for (double from = 0; from < end - 0.05;) {
        const double to = std::min(from + length, end);
        const bool isLast = from + length >= end;
        parts.append(copyOfMusic(music, from, to, fade, parts.isEmpty(), isLast, curve));
        from = isLast ? to : to - fade;
    }
    return parts;
}

namespace {

// A part while it is heard.
class Playing {
public:
    explicit Playing(const Part &part) :
        part_(part), begin_(std::llround(part.from * rate)), at_(begin_), end_(std::llround(part.to * rate))
    {
    }

    bool isOver() const { return at_ >= end_; }

    // Adds what is heard of it to a piece of the mix, which has two channels.
    void addTo(QList<float> &mix, qint64 begin)
    {
        const qint64 to = std::min<qint64>(begin + mix.size() / 2, end_);
        if (at_ >= to)
            return;
        const int channels = part_.sound.channels;
        QList<float> samples((to - at_) * channels, 0);
        const qint64 one = channels * qint64(sizeof(float));
        if (::pread(part_.sound.samples->handle(), samples.data(), (to - at_) * one, (at_ - begin_) * one) < 0)
            throw Failure("The mix couldn't be written: " + qt_error_string());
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
    const qint64 begin_;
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
    constexpr qint64 piece = 8192;
    for (qint64 at = 0; at < end; at += piece) {
        while (!parts.isEmpty() && parts.first().from * rate < at + piece)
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
    if (music)
        files.append(*music);
    const QString folder = QFileInfo(file).path();
    Files::makeFolder(folder);
    QList<Sound> sounds = decoded(files, folder);
    const std::optional<Sound> under = music ? std::optional(sounds.takeLast()) : std::nullopt;
    if (under && under->heard.seconds <= 1)
        throw Failure(QFileInfo(*music).fileName() + " is too short to play under anything.");
    QList<std::optional<VideoClip::Loudness>> loudness;
    for (const Sound &voice : std::as_const(sounds))
        loudness.append(voice.heard.loudness);
    const QList<double> gains = VideoClip::evening(loudness);

    QList<Part> parts;
    double at = music ? 2.5 : 0;
    for (qsizetype voice = 0; voice < voices.size(); ++voice) {
        const double end = at + sounds[voice].heard.seconds, volume = factor(gains[voice]), pause = voices[voice].pause;
        parts.append({sounds[voice], at, end, {{at, volume}, {end, volume}}});
        at = end;
        if (voice < voices.size() - 1 && !std::isnan(pause))
            at += std::clamp(pause, 0.0, 10.0);
    }
    if (under) {
        parts += musicParts(*under, levelOf(loudness, gains), at);
        at += 4;
    }
    write(parts, at, file);
    return at;
}
