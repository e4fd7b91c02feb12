#include "FolderTest.h"
#include "Formats/Media/ImageMarkup.h"
#include "Formats/Media/JoinedClips.h"
#include "Formats/Media/SoundReader.h"
#include "Formats/Media/VideoClip.h"
#include "MediaVendors.h"

class JoinedClips : public FolderTest {
protected:
    QString clip(const QString &name, const QString &picture, const QStringList &sound = {}) const
    {
        write(name, MediaVendors::made(QStringList{"-f", "lavfi", "-i", picture} + sound, "mp4"));
        return folder.filePath(name);
    }
    static QStringList tone(double seconds, const char *channels = "mono")
    {
        return {"-f", "lavfi", "-i", QString("sine=duration=%1,aformat=channel_layouts=%2").arg(seconds).arg(channels)};
    }
    // The level of the sound at each of these seconds, for a second.
    static QList<double> levels(const QString &film, const QList<int> &seconds)
    {
        QList<double> levels;
        for (const int second : seconds) {
            SoundReader sound(film, SoundReader::Form::ForMixing);
            sound.read(second * sound.rate());
            double squares = 0;
            const QList<float> samples = sound.read(sound.rate());
            for (const float sample : samples)
                squares += double(sample) * sample;
            levels.append(10 * std::log10(squares / samples.size() + 1e-12));
        }
        return levels;
    }
};

TEST_F(JoinedClips, FitTheFirstAndKeepTheirOwnSound)
{
    const QStringList clips{clip("1.mp4", "color=red:size=320x180:rate=24:duration=3", tone(3)),
        clip("2.mp4", "color=lime:size=180x320:rate=30:duration=2"),
        clip("3.mp4", "color=blue:size=640x360:rate=25:duration=4", tone(6, "stereo"))};
    const QString film = folder.filePath("new/film.mp4");
    EXPECT_NEAR(VideoClip::join(clips, film), 9, 0.05);
    const VideoClip::Details details = VideoClip::details(film);
    EXPECT_NEAR(details.seconds, 9, 0.1);
    EXPECT_EQ(QSize(details.width, details.height), QSize(320, 180));
    const QList<VideoClip::Still> stills = VideoClip::stills(film, 3, 320); // near the start, in the middle, near the end
    EXPECT_GT(QImage::fromData(stills[0].picture).pixelColor(5, 90).red(), 200);
    const QImage second = QImage::fromData(stills[1].picture);
    EXPECT_GT(second.pixelColor(160, 90).green(), 200);
    EXPECT_LT(second.pixelColor(5, 90).green(), 50); // beside an upright clip
    EXPECT_GT(QImage::fromData(stills[2].picture).pixelColor(5, 90).blue(), 200);
    const QList<double> heard = levels(film, {1, 3, 6});
    EXPECT_NEAR(heard[0], heard[2], 1);
    EXPECT_LT(heard[1], -60);
}

TEST_F(JoinedClips, ChangeNothingWhenOneIsNoFilm)
{
    const QString clip = this->clip("1.mp4", "color=red:size=64x64:rate=24:duration=1"), film = folder.filePath("film.mp4");
    VideoClip::join({clip, clip}, film);
    EXPECT_FALSE(VideoClip::details(film).hasSound);
    const QByteArray before = Files::existing(film);
    write("2.mp4", "ffconcat version 1.0\nfile '" + clip.toUtf8() + "'\n"); // a list would bring in any film on the disk
    EXPECT_THROW(VideoClip::join({clip, folder.filePath("2.mp4")}, film), Failure);
    EXPECT_EQ(Files::existing(film), before);
}
