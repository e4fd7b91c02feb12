#include <cmn.h>
#include <cstdio>
#include <cstdlib>
#include <pocketsphinx.h>
#include <string>
#include <vector>

// Turns speech into words:
//
//     SpeechReader /usr/share/pocketsphinx/model/en-us [MEAN...] < samples
//
// The samples are 16-bit, mono, 16,000 a second. For each new guess at what is being said comes a line "guess …", for what was said to its
// end a line "text …", and last, if anything was said, a line "mean …": by it voice and microphone are levelled, and the next start is
// given it back.

using Samples = std::vector<int16>;

static constexpr int rate = 16'000;
static constexpr size_t piece = rate / 10;
static constexpr size_t longEnough = 15 * rate; // from here on a short pause ends a text: the longer it is, the later its last words come
static constexpr size_t tooLong = 25 * rate;
static constexpr size_t readAgain = 10 * rate;

// The model writes in small letters, "i" too.
static std::string written(const char *words)
{
    std::string text = words ? words : "";
    for (size_t at = 0; at < text.size(); ++at) {
        const bool begins = at == 0 || text[at - 1] == ' ';
        if (text[at] == 'i' && begins && (at + 1 == text.size() || text[at + 1] == ' ' || text[at + 1] == '\''))
            text[at] = 'I';
    }
    return text;
}

static void say(const char *kind, const std::string &text)
{
    std::printf("%s %s\n", kind, text.c_str());
    std::fflush(stdout);
}

static bool endsInPause(ps_decoder_t *decoder)
{
    bool isPause = false;
    for (ps_seg_t *word = ps_seg_iter(decoder); word; word = ps_seg_next(word))
        isPause = std::string(ps_seg_word(word)) == "<sil>";
    return isPause;
}

namespace {

class Reader {
public:
    Reader(ps_decoder_t *decoder, bool hasMean) : decoder_(decoder), hasMean_(hasMean) { ps_start_utt(decoder); }

    void read(const Samples &samples)
    {
        ps_process_raw(decoder_, samples.data(), samples.size(), FALSE, FALSE);
        if (!hasMean_ && said_.size() <= readAgain)
            said_.insert(said_.end(), samples.begin(), samples.end());
        const bool isSpeech = ps_get_in_speech(decoder_);
        if (isSpeech || spoke_)
            length_ += samples.size();
        if (const std::string guess = written(ps_get_hyp(decoder_, nullptr)); isSpeech && guess != guess_)
            say("guess", guess_ = guess);
        if ((spoke_ && !isSpeech) || length_ > tooLong || (length_ > longEnough && endsInPause(decoder_)))
            finish();
        else
            spoke_ = isSpeech;
    }

    // Silence says nothing about a voice.
    bool hasMean() const { return hasMean_; }

    // The text ends here, and the next one begins.
    void finish()
    {
        ps_end_utt(decoder_);
        std::string text = written(ps_get_hyp(decoder_, nullptr));
        if (!hasMean_ && !text.empty() && said_.size() <= readAgain) { // a whole text is levelled by itself
            ps_start_utt(decoder_);
            ps_process_raw(decoder_, said_.data(), said_.size(), FALSE, TRUE);
            ps_end_utt(decoder_);
            text = written(ps_get_hyp(decoder_, nullptr));
        }
        hasMean_ |= !text.empty();
        if (!text.empty() || !guess_.empty())
            say("text", text);
        guess_.clear();
        said_.clear();
        spoke_ = false;
        length_ = 0;
        ps_start_utt(decoder_);
    }

private:
    ps_decoder_t *const decoder_;
    bool hasMean_;
    bool spoke_ = false;
    size_t length_ = 0; // of the text so far, in samples
    std::string guess_;
    Samples said_; // of a first text
};

}

int main(int count, char **words)
{
    if (count < 2)
        return 2;
    const std::string folder = words[1];
    cmd_ln_t *settings = cmd_ln_init(nullptr, ps_args(), TRUE, "-hmm", (folder + "/en-us").c_str(), "-lm",
        (folder + "/en-us.lm.bin").c_str(), "-dict", (folder + "/cmudict-en-us.dict").c_str(), "-logfn", "/dev/null", nullptr);
    ps_decoder_t *decoder = settings ? ps_init(settings) : nullptr;
    if (!decoder) {
        std::fputs("The language's model couldn't be read.\n", stderr);
        return 1;
    }
    cmn_t *mean = ps_get_feat(decoder)->cmn_struct;
    const bool hasMean = count == 2 + mean->veclen;
    if (hasMean) {
        std::vector<mfcc_t> values;
        for (int at = 2; at < count; ++at)
            values.push_back(mfcc_t(std::atof(words[at])));
        cmn_live_set(mean, values.data());
    }

    Reader reader(decoder, hasMean);
    Samples samples(piece);
    while (const size_t read = std::fread(samples.data(), sizeof(int16), piece, stdin)) {
        samples.resize(read);
        reader.read(samples);
        samples.resize(piece);
    }
    reader.finish();
    if (!reader.hasMean())
        return 0;

    std::vector<mfcc_t> values(mean->veclen);
    cmn_live_get(mean, values.data());
    std::string line;
    for (const mfcc_t value : values)
        line += (line.empty() ? "" : " ") + std::to_string(value);
    say("mean", line);
}
