#include "MediaToolTest.h"
#include "Platform/Json.h"
#include "Records/Spending.h"

class SoundTools : public MediaToolTest { };

TEST_F(SoundTools, SpeakWithOneVoiceOrTwo)
{
    const ToolOutput one =
        call("generate_speech", {{"text", "The fox is red."}, {"voice", "charon"}, {"style", "calm"}, {"file", "say/01.mp3"}});
    const QString file = path("say/01.wav");
    EXPECT_TRUE(one.text.startsWith("Saved " + file + " (made with Gemini 3.8 Flash TTS, under a cent). It's ")) << qPrintable(one.text);
    EXPECT_TRUE(
        one.text.endsWith("heard: “The fox is red.”. Check that against what was to be said; it hears words, not music or tone, and can "
                          "mishear a name."));
    EXPECT_TRUE(one.summary.startsWith(file + " · "));
    EXPECT_EQ(asked[0].question, "Have this spoken? It costs under a cent.");
    EXPECT_TRUE(asked[0].preview->contains("4 words, about 2 seconds")) << qPrintable(*asked[0].preview);
    EXPECT_TRUE(vendors.book()[0].body.contains("Charon") && vendors.book()[0].body.contains("calm"));

    const Json lines{{{"speaker", "Ana "}, {"text", "Hello"}, {"style", "whispering"}}, {{"speaker", "Ben"}, {"text", "Hello yourself"}}};
    const Json talk{{"lines", lines}, {"voices", {{"Ana", "Kore"}, {"Ben", "Puck"}}}, {"file", "talk.wav"}, {"use", "plain"}};
    EXPECT_TRUE(call("generate_speech", talk).succeeded);
    EXPECT_TRUE(asked[1].preview->endsWith("Voice: Ana as Kore, Ben as Puck\n\nAna: Hello\nBen: Hello yourself"));
    EXPECT_EQ(vendors.book()[1].model, "gemini-3.8-flash-lite-tts");
    EXPECT_TRUE(vendors.book()[1].body.contains("whispering"));
    EXPECT_GT(Spending::spent("gemini-3.8-flash-lite-tts", workspace.folder + "/spending.json"), 0);

    const QString many = QString("word ").repeated(451);
    for (const auto &[input, problem] : QList<std::pair<Json, QString>>{
             {{{"file", "a.wav"}}, "Say what's spoken, in text (or in lines, for two speakers)."},
             {{{"text", "A"}, {"file", "a.wav"}}, "Say which voice speaks, in voice. The voices: Achernar, Achird"},
             {{{"text", "A"}, {"voice", "Bob"}}, "There's no voice called Bob. The voices: Achernar"},
             {{{"lines", lines}, {"voices", {{"Ana", "Kore"}}}}, "A line is said by “Ben”, who has no voice in voices (Ana)."},
             {{{"lines", lines}}, "With lines, give voices: "},
             {{{"text", many}, {"voice", "Kore"}}, "That's 451 words: "},
             {{{"text", "A"}, {"voice", "Kore"}, {"file", "../a.wav"}}, "Sound is saved in this session's folder ("},
         })
        EXPECT_TRUE(call("generate_speech", input).text.startsWith("Error: " + problem)) << qPrintable(problem);
}

TEST_F(SoundTools, MakeMusicWithinTheLimit)
{
    write("workspace/spending.json", R"({"limits": {"lyria-3.5": 0.1}})");
    const ToolOutput song = call("generate_music", {{"prompt", "A waltz"}, {"file", "waltz"}, {"kind", "song"}});
    EXPECT_TRUE(song.text.startsWith("Saved " + path("waltz.mp3") + " (made with Lyria 3.5, about $0.08). It's 2 min 0 s long"))
        << qPrintable(song.text);
    EXPECT_TRUE(song.text.endsWith("\n\nWhat came with it:\nLa la la"));
    EXPECT_EQ(call("generate_music", {{"prompt", "A waltz"}, {"file", "b"}, {"kind", "song"}}).summary, "Over the spending limit");
    EXPECT_TRUE(call("generate_music", {{"prompt", "A waltz"}, {"file", "b"}, {"kind", "Song"}}).succeeded); // a clip
    vendors.upset("POST /google/", Trouble::Blocked, 1);
    EXPECT_EQ(call("generate_music", {{"prompt", "Someone's song"}, {"file", "c"}}).summary, "Refused by the provider");
    EXPECT_NEAR(Spending::spent("lyria-3-clip-preview", workspace.folder + "/spending.json"), 0.04, 0.001);
}

TEST_F(SoundTools, TellWhatIsInAFile)
{
    write("quiet.wav", MediaVendors::made({"-f", "lavfi", "-i", "aevalsrc=0:d=3"}, "wav"));
    write("text.wav", "no sound");
    context.apiKey = {};
    const ToolOutput quiet = call("hear_audio", {{"path", "quiet.wav"}});
    EXPECT_EQ(quiet.text, path("quiet.wav") + ": It's 3.0 seconds long, and silent. You can't hear it.");
    EXPECT_EQ(quiet.summary, "3.0 seconds");
    EXPECT_EQ(call("hear_audio", {{"path", "text.wav"}}).summary, "not readable");
    EXPECT_EQ(call("hear_audio", {{"path", "gone.wav"}}).summary, "Not found");
}
