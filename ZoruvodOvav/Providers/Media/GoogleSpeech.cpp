/*
 * Reads text aloud with Gemini models and returns a WAV file. `speak` turns the request into parts
 * and a voice setup, gets the sound from `GoogleGeneration::sound` and lets `wav` put a head
 * before bare samples. The same table of rates serves `estimate`, which guesses tokens from the
 * number of words, and `speak`, which uses the counts Google reports. The two differ for a model
 * without a rate: the estimate borrows one, the result gets no cost.
 */
#include "Providers/Media/GoogleSpeech.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Media/GoogleGeneration.h"

#include <QRegularExpression>
#include <QtEndian>

using namespace std::chrono_literals;

// Dollars for a million tokens: of text that is read, and of sound that is made.
struct Rates {
    double text, sound;
    // The rates are for a million tokens, hence the division. At 0.5 and 9, 1,000 tokens of text
    // and 2,500 of sound cost (22,500 + 500) / 1,000,000 = 0.023 dollars.
    double cost(double textTokens, double soundTokens) const { return (sound * soundTokens + text * textTokens) / 1'000'000; }
};
static const QMap<QString, Rates> &rates()
{
    static const QMap<QString, Rates> rates{{"gemini-3.8-flash-tts", {0.5, 9}}, {"gemini-3.8-flash-lite-tts", {0.5, 6}}};
    return rates;
}

const QMap<QString, QString> &GoogleSpeech::voices()
{
    static const QMap<QString, QString> voices{
        {"Achernar", "soft"},
        {"Achird", "friendly"},
        {"Algenib", "gravelly"},
        {"Algieba", "smooth"},
        {"Alnilam", "firm"},
        {"Aoede", "breezy"},
        {"Autonoe", "bright"},
        {"Callirrhoe", "easy-going"},
        {"Charon", "informative"},
        {"Despina", "smooth"},
        {"Enceladus", "breathy"},
        {"Erinome", "clear"},
        {"Fenrir", "excitable"},
        {"Gacrux", "mature"},
        {"Iapetus", "clear"},
        {"Kore", "firm"},
        {"Laomedeia", "upbeat"},
        {"Leda", "youthful"},
        {"Orus", "firm"},
        {"Puck", "upbeat"},
        {"Pulcherrima", "forward"},
        {"Rasalgethi", "informative"},
        {"Sadachbia", "lively"},
        {"Sadaltager", "knowledgeable"},
        {"Schedar", "even"},
        {"Sulafat", "warm"},
        {"Umbriel", "easy-going"},
        {"Vindemiatrix", "gentle"},
        {"Zephyr", "bright"},
        {"Zubenelgenubi", "casual"},
    };
    return voices;
}

std::optional<QString> GoogleSpeech::voice(const QString &name)
{
    // Compares with the names in the map and returns the map's own spelling, not the caller's.
    for (const QString &known : voices().keys())
        if (known.compare(Text::trimmedOfSpaces(name), Qt::CaseInsensitive) == 0)
            return known;
    return {};
}

double GoogleSpeech::estimate(const SpeechRequest &request)
{
    // 250 words take 100 seconds and so 2,500 tokens of sound, with 350 tokens of text. With
    // gemini-3.8-flash-tts that comes to about 0.023 dollars, nearly all of it for the sound. A
    // model without a rate is counted as this one.
    const double words = request.words(), wordsPerSecond = 2.5, tokensPerSecond = 25;
    return rates().value(request.model.id, rates()["gemini-3.8-flash-tts"]).cost(1.4 * words, words / wordsPerSecond * tokensPerSecond);
}

static Json body(const SpeechRequest &request)
{
    Json parts = Json::array();
    for (const SpeechRequest::Line &line : request.lines) {
        Json part{{"text", line.text}};
        if (!line.style.isEmpty())
            part["speech_metadata"]["style"] = line.style;
        // A speaker's name is sent only when the request gives voices to speakers. Otherwise one
        // voice reads all the lines, and there is no list for the name to refer to.
        if (!request.voices.isEmpty() && !line.speaker.isEmpty())
            part["speech_metadata"]["speaker"] = line.speaker;
        parts.push_back(part);
    }
    Json speakers = Json::array();
    for (const auto &[speaker, voice] : request.voices.asKeyValueRange())
        speakers.push_back(Json{{"speaker", speaker}, {"voiceConfig", {{"prebuiltVoiceConfig", {{"voiceName", voice}}}}}});
    // The map of voices decides between the two setups: when it has entries, `request.voice` isn't
    // used.
    const Json speech = speakers.empty() ? Json{{"voiceConfig", {{"voice", request.voice}}}}
                                         : Json{{"multiSpeakerVoiceConfig", {{"speakerVoiceConfigs", speakers}}}};
    return {{"contents", Json::array({Json{{"role", "user"}, {"parts", parts}}})},
        {"generationConfig", {{"responseModalities", Json::array({"AUDIO"})}, {"speechConfig", speech}}}};
}

// Google sends bare samples, of 16 bits and one channel: a file needs a head before them.
static QByteArray wav(const GoogleGeneration::Datum &sound)
{
    // Sound that already is a RIFF file passes unchanged, as a second head would be taken for
    // samples.
    if (sound.data.startsWith("RIFF"))
        return sound.data;
    static const QRegularExpression pattern("rate=(\\d+)");
    // "audio/L16;rate=16000" gives 16000. Without a match the captured text is empty and reads as
    // 0, and then 24000 is used.
    const quint32 named = pattern.match(sound.type).captured(1).toUInt(), rate = named ? named : 24000;
    QByteArray file;
    // Writes a number with the lowest byte first, as WAV demands. The argument's type decides how
    // many bytes are written, so the casts in the calls below are part of the file's layout: a
    // bare 1 would take four bytes instead of two.
    const auto add = [&](auto number) {
        const auto little = qToLittleEndian(number);
        file.append(reinterpret_cast<const char *>(&little), sizeof little);
    };
    file += "RIFF";
    // The head has 44 bytes, and this size leaves out the first 8 of the file: 36 remain. 48,000
    // bytes of samples give 48,036.
    add(quint32(sound.data.size() + 36));
    file += "WAVEfmt ";
    add(quint32(16)); // the size of what describes the samples
    add(quint16(1)); // samples as they are
    add(quint16(1)); // one channel
    add(rate);
    // One channel of two bytes a sample: 24,000 samples make 48,000 bytes. This has to change
    // together with the channels and bits around it.
    add(quint32(rate * 2)); // bytes in a second
    add(quint16(2)); // bytes of a sample
    add(quint16(16)); // its bits
    file += "data";
    add(quint32(sound.data.size()));
    return file + sound.data;
}

SoundResult GoogleSpeech::speak(const SpeechRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry)
{
    const GoogleGeneration::Sound made = GoogleGeneration::sound(body(request), request.model.id, apiKey, 300s, onRetry);
    const auto tokens = [&](const char *name) { return JsonObject::integer(made.usage, name); };
    SoundResult result{.data = wav(made.sound), .type = "wav"};
    // A cost is set only when Google counted the sound and the model has a rate. A missing count
    // of the prompt is taken as 0, which changes little beside the sound.
    if (const std::optional<qint64> soundTokens = tokens("candidatesTokenCount"); soundTokens && rates().contains(request.model.id))
        result.cost = rates()[request.model.id].cost(tokens("promptTokenCount").value_or(0), *soundTokens);
    return result;
}
