/*
 * Times mixing voices with music, joining the same kind of voices with plain ffmpeg, and taking
 * stills from a film. The sound and film are generated before the timed loops. Mixing also reports
 * the peak memory as the counter "MB". That peak belongs to the whole process and doesn't sink
 * when memory is freed, so whatever ran earlier counts towards it.
 */
#include "Formats/Media/AudioClip.h"
#include "Formats/Media/VideoClip.h"
#include "MediaVendors.h"
#include "Pairs.h"

#include <benchmark/benchmark.h>

// Fifty recordings that last so many minutes together, and music.
static QList<AudioClip::Recording> recordings(const QTemporaryDir &folder, int minutes)
{
    const auto tone = [&](const QString &name, double seconds) {
        const QString file = folder.filePath(name);
        Files::write(file,
            MediaVendors::made(
                {"-f", "lavfi", "-i", QString("anoisesrc=sample_rate=24000:amplitude=0.1:duration=%1").arg(seconds)}, "wav"));
        return file;
    };
    tone("music.wav", 120);
    QList<AudioClip::Recording> all;
    // Five minutes give 300 / 50.0 - 0.5, which is 5.5 seconds of sound for each file, and one
    // minute gives 0.7. The 0.5 taken off is the one stored beside the file. With 50 instead of
    // 50.0, one minute would be cut to whole seconds.
    for (int at = 0; at < 50; ++at)
        all.append({tone(QString("%1.wav").arg(at), minutes * 60 / 50.0 - 0.5), 0.5});
    return all;
}

// The most memory that this program has had so far, in MB.
static double memory()
{
    // The line holds a name, spaces, a number and "kB". What follows the six characters of the
    // name is trimmed and cut at the space, so 250000 kB becomes 250. Where there is no such line,
    // the result is 0.
    for (const QByteArray &line : Files::existing("/proc/self/status").split('\n'))
        if (line.startsWith("VmHWM:"))
            return line.mid(6).trimmed().split(' ').first().toDouble() / 1000;
    return 0;
}

static void mixRecordings(benchmark::State &state)
{
    const QTemporaryDir folder;
    const auto voices = recordings(folder, int(state.range(0)));
    for (auto _ : state)
        AudioClip::mix(voices, folder.filePath("music.wav"), folder.filePath("mix.m4a"));
    state.counters["MB"] = memory();
}
// One minute has to come before five, or the peak of the longer mix would be reported for the
// shorter one too.
BENCHMARK(mixRecordings)->Arg(1)->Arg(5)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

static void joinRecordingsWithoutMixing(benchmark::State &state)
{
    const QTemporaryDir folder;
    QByteArray list;
    for (const AudioClip::Recording &voice : recordings(folder, int(state.range(0))))
        list += "file '" + voice.file.toUtf8() + "'\n";
    Files::write(folder.filePath("list"), list);
    // The list has absolute paths, which ffmpeg's concat refuses unless "-safe" is 0.
    for (auto _ : state)
        Programs::run({.program = "ffmpeg",
            .arguments = {"-v", "error", "-f", "concat", "-safe", "0", "-i", folder.filePath("list"), "-ar", "44100", "-ac", "2", "-c:a",
                "aac", folder.filePath("joined.m4a")}});
}
BENCHMARK(joinRecordingsWithoutMixing)->Arg(5)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair mixing("Mixing five minutes of recordings, to joining them", "mixRecordings/5", "joinRecordingsWithoutMixing/5", 2);
static const Pair mixingMemory("The memory for it, to one minute's", "mixRecordings/5.MB", "mixRecordings/1.MB", 1.1);

// Of a film that lasts so many minutes.
static void takeStills(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString minute = folder.filePath("minute.mp4"), film = folder.filePath("film.mp4");
    Files::write(minute,
        MediaVendors::made({"-f", "lavfi", "-i", "testsrc2=size=640x360:rate=24:duration=60", "-c:v", "libx264", "-preset", "ultrafast",
                               "-pix_fmt", "yuv420p"},
            "mp4"));
    // "-stream_loop" counts the repeats after the first showing, so 60 minutes need 59 and one
    // minute needs 0. Copying the streams saves encoding the whole hour.
    Files::write(film, MediaVendors::made({"-stream_loop", QString::number(state.range(0) - 1), "-i", minute, "-c", "copy"}, "mp4"));
    for (auto _ : state)
        VideoClip::stills(film, 8, 1024);
}
BENCHMARK(takeStills)->Arg(1)->Arg(60)->Iterations(2)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair stills("Stills of an hour of film, to those of a minute", "takeStills/60", "takeStills/1", 1.5);
