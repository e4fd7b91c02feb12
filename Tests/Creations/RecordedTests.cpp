/*
 * Checks films and spoken pieces against their scripts, and the steps that join or mix them. Clips
 * and sounds are made on the spot from ffmpeg's built-in sources, with lengths chosen to agree
 * with the script or not. A check returns its problems joined with a bar, empty when there are
 * none, while a step throws its failure. The tests move from missing parts to wrong parts to a
 * finished file, so each stage relies on the files left by the one before.
 */
#include "Creations/FinishStage.h"
#include "Creations/StageStep.h"
#include "Failing.h"
#include "FolderTest.h"
#include "Formats/Media/AudioClip.h"
#include "MediaVendors.h"

// Films and spoken pieces: what is made of a script.
class Recorded : public FolderTest {
protected:
    QString found(const QString &line) const { return StageChecks::found(StageChecks::parse(line), {.folder = folder.path()}).join('|'); }
    void take(const QString &line) const { StageSteps::take(StageSteps::read(line), {.folder = folder.path()}); }
    void clip(const QString &name, int seconds) const
    {
        // A plain red picture without a sound track; only its length matters to the checks.
        write(name, MediaVendors::made({"-f", "lavfi", "-i", QString("color=red:size=64x64:rate=24:duration=%1").arg(seconds)}, "mp4"));
    }
    void sound(const QString &name, int seconds) const
    {
        // The part after the last dot picks the format, so 01.wav is made as wav and music.mp3 as
        // mp3.
        write(name, MediaVendors::made({"-f", "lavfi", "-i", QString("sine=duration=%1").arg(seconds)}, name.section('.', -1)));
    }
    void changeTime(const QString &name, int seconds) const
    {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // The time is counted from now, so a few seconds ahead make a file newer than those just
        // written, without waiting. The file has to be open for its time to be set.
        file.setFileTime(QDateTime::currentDateTime().addSecs(seconds), QFileDevice::FileModificationTime);
    }
};

TEST_F(Recorded, FilmsHaveAScriptThatSaysWhatItLacks)
{
    // Names match in any case, so Mara, MARA and mara are one person, and 01.png clashes with
    // 01.PNG. Six words in 2 seconds pass, which is 3 a second, while four words in 1 second are
    // too many. A shot of 16 seconds is just over the limit of 15.
    const std::pair<const char *, const char *> cases[] = {
        {R"({"title": "Sea", "cast": [{"name": "Mara", "sheet": "m.png", "look": "Tall", "voice": "ara"}], "shots": [{"file": "01.mp4", "frame":
            "01.png", "seconds": 2, "shot": "a", "action": "b", "cast": ["MARA"], "speech": [{"who": "mara", "line": "one two three four five six"}]}]})",
            ""},
        {"{}",
            "script.json needs a “title”.|script.json needs “shots”: a list of the film's shots, in order, each with “file”, “frame”, "
            "“seconds”, "
            "“shot” and “action”."},
        {R"({"title": "Sea", "cast": [{"name": "Bo", "sheet": "b.png", "look": "a"}], "shots": [
            {"file": "a/01.mp4", "frame": "01.png", "seconds": 1, "shot": "a", "action": "b", "speech": [{"who": "BO", "line": "one two three four"}]},
            {"file": "02.mp4", "frame": "01.PNG", "seconds": 16, "shot": "a", "action": "b", "cast": ["Al"], "speech": [{"who": "Al", "line": ""}]}]})",
            "script.json: shot 1 needs a “file”: a file's name (no folders), such as 01.mp4.|script.json: BO speaks in shot 1, so needs a "
            "“voice” "
            "in the cast list (the same in every shot).|script.json: shot 1 has 4 words of speech for 1 seconds, which can't be said in "
            "the "
            "time. Cut the lines, or make it two shots.|script.json: two shots use the name 01.PNG.|script.json: shot 2 needs “seconds”: a "
            "whole number from 1 to 15.|script.json: shot 2 shows Al, who isn't in the cast. Add them to “cast”, or take them out of the "
            "shot's.|script.json: shot 2, speech 1 needs its “line”: the words said.|script.json: Al speaks in shot 2 but isn't in the "
            "cast."},
    };
    for (const auto &[script, problems] : cases) {
        write("script.json", script);
        EXPECT_EQ(found("film script.json"), problems);
    }
}

TEST_F(Recorded, ClipsSayWhatTheScriptSays)
{
    write("script.json",
        R"({"shots": [{"file": "01.mp4", "seconds": 2, "speech": [{"line": "Don't go, 世界和平!"}]}, {"file": "02.mp4", "seconds": 3}]})");
    EXPECT_EQ(found("filmed script.json clips film.mp4"), "clips/01.mp4 isn't there yet.|clips/02.mp4 isn't there yet.");
    // The step finds the same gap as the check above but names the clips in one message, since it
    // can't join anything without them.
    EXPECT_EQ(failure([&] { take("join script.json clips film.mp4"); }), "these clips aren't there yet: clips/01.mp4, clips/02.mp4.");
    clip("clips/01.mp4", 2);
    // Longer than the 3 seconds in the script, so the check has a length to complain about.
    clip("clips/02.mp4", 5);
    // What was heard in a clip lies beside it under the same name: 01.heard.txt for 01.mp4.
    write("clips/01.heard.txt", "Please stay.\n");
    EXPECT_EQ(found("filmed script.json clips film.mp4"),
        "clips/01.mp4: the script's line “Don't go, 世界和平!” isn't what's heard in the clip (“Please stay.”). Make the clip again with "
        "the "
        "line in its prompt, or change the script to what's said.|clips/02.mp4 is 5.0 seconds long, and the script says 3. Change the "
        "script's “seconds” to what the clip is, or make the clip again at that length.");
    clip("clips/02.mp4", 3);
    changeTime("clips/01.mp4", 5); // made anew: what was heard in the old one says nothing
    EXPECT_EQ(found("filmed script.json clips film.mp4"), "film.mp4 isn't there, or isn't a video that can be read.");
    // The curly apostrophe, the capitals, the missing punctuation and the space inside the Chinese
    // words all differ from the script, and the line still counts as said.
    write("clips/01.heard.txt", "don’t GO 世界 和平");
    // 9 seconds ahead is later than the clip's 5, so the text belongs to the new clip again.
    // Without this it would be passed over as out of date, and the comparison would go untested.
    changeTime("clips/01.heard.txt", 9);
    take("join script.json clips film.mp4");
    EXPECT_EQ(found("filmed script.json clips film.mp4"), "");
    // Puts a 3 second film in place of the joined one, where the clips come to 2 + 3 = 5.
    clip("film.mp4", 3);
    EXPECT_EQ(found("filmed script.json clips film.mp4"), "film.mp4 is 3.0 seconds long, and its clips come to 5.0.");

    // Sound that goes on after the last picture is cut, and nobody has to pay for another clip.
    write("clips/02.mp4",
        MediaVendors::made(
            {"-f", "lavfi", "-i", "color=red:size=64x64:rate=24:duration=3", "-f", "lavfi", "-i", "sine=duration=4.5"}, "mp4"));
    // Uncut, the sound would make the film 2 + 4.5 = 6.5 seconds long. It passes as 5, because the
    // second clip counts by its 3 seconds of picture.
    take("join script.json clips film.mp4");
    EXPECT_EQ(found("filmed script.json clips film.mp4"), "");
}

TEST_F(Recorded, PiecesHaveAScriptThatSaysWhatItLacks)
{
    // The first script sits at the edges of what is allowed: a voice with spaces around it and in
    // lower case, music that is null, and a pause of exactly 10. In the second, a pause written as
    // the text "2" isn't a number, a lone <laugh> isn't words, and Music.mp3 clashes with
    // music.mp3.
    const std::pair<const char *, const char *> cases[] = {
        {R"({"title": "Sea", "voices": [{"name": "Ana", "voice": " kore "}], "music": null, "segments": [{"file": "01.wav", "speaker": "ANA", "text":
            "Hello <short pause> there", "pause": 10}]})",
            ""},
        {R"({"title": "Sea", "voices": [{"name": "Ana", "voice": "Kore"}, {"name": "ana", "voice": "Kore"}], "music": {"file": "music.mp3", "kind":
            "tune", "prompt": "one two three four five six seven"}, "segments": [{"file": "Music.mp3", "speaker": "Bo", "text": "Hi", "pause": "2"},
            {"file": "2.wav", "lines": [{"speaker": "Ana", "text": "<laugh>"}], "text": ""}, {"file": "3.wav", "lines": []}]})",
            "script.json: two voices are called ana.|script.json: “music” needs a “kind”: clip (thirty seconds, repeated under the voices) "
            "or "
            "song (a couple of minutes).|script.json: “music” needs a “prompt”: the music in a sentence or two (its instruments, tempo and "
            "mood).|script.json: segment 1 needs a “file”: a name ending in .wav, such as 01.wav.|script.json: two files are called "
            "Music.mp3.|script.json: segment 1 is said by Bo, who isn't in “voices”.|script.json: segment 1's “pause” is the seconds of "
            "quiet "
            "after it: a number from 0 to 10.|script.json: segment 2 has both “text” and “lines”: one voice says “text”, two say “lines”.|"
            "script.json: segment 2 needs its words: “text”, or a “text” in each of its “lines”."},
    };
    for (const auto &[script, problems] : cases) {
        write("script.json", script);
        EXPECT_EQ(found("audio script.json"), problems);
    }
}

TEST_F(Recorded, PiecesAreMixedFromWhatTheScriptSays)
{
    // The words in angle brackets are directions: the first segment counts as 13 words, without
    // the sigh, and the transcript leaves it out. The second is a dialogue in one file, partly in
    // a language written without spaces.
    write("script.json", R"({"title": "Sea", "voices": [{"name": "Ana"}, {"name": "Bo"}], "music": {"file": "music.mp3"}, "segments": [
        {"file": "01.wav", "speaker": "Ana", "text": "<sigh> one two three four five six seven eight nine ten eleven twelve thirteen", "pause": 1},
        {"file": "02.wav", "lines": [{"speaker": "Bo", "text": "我们的船今天晚上不会再来了"}, {"speaker": "Ana", "text": "No?"}]}]})");
    // 13 words can't be said in 2 seconds, so the sound is taken for one that broke off. The 5
    // seconds given to it further down are enough.
    sound("sound/01.wav", 2);
    // This is a sound file that works, but 3 seconds of it are refused as music. The 6 seconds
    // used below are accepted.
    sound("sound/music.mp3", 3);
    EXPECT_EQ(found("recorded script.json sound audio.m4a"),
        "These segments aren't spoken yet (in sound/): 02.wav.|sound/01.wav is 2.0 seconds long for 13 words: it was cut short. Make it "
        "again.|sound/music.mp3 can't be read as music. Make it again.");
    sound("sound/01.wav", 5);
    sound("sound/02.wav", 5);
    sound("sound/music.mp3", 6);
    EXPECT_EQ(found("recorded script.json sound audio.m4a"), "audio.m4a isn't there, or isn't sound that can be read.");
    take("mix script.json sound audio.m4a");
    EXPECT_EQ(found("recorded script.json sound audio.m4a"), "");
    // More than the 5 + 1 + 5 = 11 seconds of the two segments and the pause, so the mix adds time
    // of its own. The tolerance allows for encoders that don't end exactly on the second.
    EXPECT_NEAR(AudioClip::seconds(folder.filePath("audio.m4a")), 17.5, 0.2);
    // The mix writes the transcript as well. Each line of a dialogue becomes a paragraph with its
    // speaker's name, though both come from one sound file.
    EXPECT_EQ(Files::existingText(folder.filePath("TRANSCRIPT.md")),
        "# Sea\n\n**Ana:** one two three four five six seven eight nine ten eleven twelve thirteen\n\n**Bo:** "
        "我们的船今天晚上不会再来了\n\n"
        "**Ana:** No?\n");
}
