/*
 * Holds the catalogue of ready starts and turns a user's answers into the first message of a chat.
 * The questions of an entry drive everything: their names are the keys of the answers, their order
 * is the order of the paragraphs, and the first one decides whether the work can start. canStart()
 * and request() both read answers through answer(), so they agree on what counts as unanswered.
 * Nothing here changes after the catalogue is built; the answers and files come from the caller
 * with each call.
 */
#include "Home/Capability.h"

#include "Platform/Wording.h"

// The list is built on the first call and lives until the program ends, so references to it and
// its entries stay valid. Entries are filled by position, in the order in which Capability and
// CapabilityField declare their members: a new member in the middle of either struct would shift
// the values behind it. MACHINE stands between string literals without an operator, so it has to
// be a literal itself.
const QList<Capability> &Capability::all()
{
    static const QList<Capability> all{
        {"deep-research", "Deep Research", "A sourced report on a question, gathered from many places at once.",
            "Pellar sends helpers out to read widely, weighs what they find, and writes it up as a report with its sources, saying how "
            "sure it is of each thing.",
            "deep-dive", "Research this for me and write it up as a report with its sources", "Reports, papers or notes to read",
            {
                {"Question", "What you want to know", CapabilityField::Text},
                {"What you know already", "So it starts from there", CapabilityField::Text, {}, "What I know already"},
                {"Sources", "Any to favour, or to leave out", CapabilityField::Line},
                {"Depth", "", CapabilityField::Choice, {"A short brief", "A full report"}},
            }},
        {"images", "Images", "Pictures from a description: illustrations, icons, concept art.",
            "Describe a picture and Pellar makes it, then changes it as you ask: a detail, a colour, the whole style, with the rest left "
            "as it was.",
            "", "Make a picture for me", "Pictures to go by",
            {
                {"What it shows", "The subject, and where things are", CapabilityField::Text},
                {"Style", "A photograph, a painting, flat shapes", CapabilityField::Line},
                {"Shape", "", CapabilityField::Choice, {"Wide", "Tall", "Square"}},
                {"How many", "", CapabilityField::Choice, {"1", "2", "3", "4"}},
            }},
        {"video", "Video Clips", "Short clips with sound, from a description or a still picture.",
            "A clip of up to fifteen seconds, with sound: described from nothing, or started from a picture so that it looks the way you "
            "want from its first frame.",
            "", "Make a short video clip for me", "A picture to start from, or pictures of who's in it",
            {
                {"What happens", "The action, the camera, what's heard", CapabilityField::Text},
                {"Look", "Filmed, animated, a mood", CapabilityField::Line},
                {"Length", "", CapabilityField::Choice, {"5 seconds", "10 seconds", "15 seconds"}},
                {"Shape", "", CapabilityField::Choice, {"Wide", "Tall", "Square"}},
            }},
        {"music", "Music", "A piece of music from a description: a theme, a bed, a jingle.",
            "Say what it should feel like and Pellar makes the music: a short clip to sit under something, or a whole song.", "",
            "Make a piece of music for me", "",
            {
                {"Mood and genre", "Calm piano, driving synths", CapabilityField::Text},
                {"Instruments", "Any it should have, or shouldn't", CapabilityField::Line},
                {"Length", "", CapabilityField::Choice, {"A short clip", "A full song"}},
                {"Voice", "", CapabilityField::Choice, {"Instrumental", "Sung"}},
            }},
        {"websites", "Websites", "A site designed, written and built, ready to look at in your browser.",
            "Pellar settles what the site is for and how it looks, writes its pages, builds them, and serves the result on this " MACHINE
            " for you to try.",
            "website", "Build a website for me", "A brief, pictures, your logo",
            {
                {"What it's for", "A café, a portfolio, a launch", CapabilityField::Text},
                {"Pages", "Home, menu, contact", CapabilityField::Line},
                {"Look and feel", "Warm and plain, bold and dark", CapabilityField::Line},
                {"What you have", "Words, pictures, a logo", CapabilityField::Text, {}, "What I have"},
            }},
        {"web-apps", "Web Apps", "A working application you use in the browser, with its own data.",
            "A program with a server behind it, written, tested and run on this " MACHINE
            ": something that keeps what you give it and does things with it.",
            "webapp", "Build a web application for me", "A brief, sketches of its screens, data to start with",
            {
                {"What it does", "Track chores, plan a trip", CapabilityField::Text},
                {"Who uses it", "Just you, or a few people", CapabilityField::Line},
                {"What it keeps", "Lists, dates, notes", CapabilityField::Line},
                {"Screens", "The main ones it needs", CapabilityField::Line},
            }},
        {"motion", "Motion Graphics", "An animation: a logo sting, a title, an explainer in motion.",
            "Shapes, words and pictures set moving, as an animation that plays in a browser: planned shot by shot, then built.", "motion",
            "Make a motion graphics animation for me", "Your logo, pictures, a storyboard",
            {
                {"What it shows", "A logo coming together, a process", CapabilityField::Text},
                {"Length", "A few seconds, or longer", CapabilityField::Line},
                {"Style", "Flat and bright, soft and slow", CapabilityField::Line},
                {"Where it plays", "A site, a deck, a film", CapabilityField::Line},
            }},
        {"presentations", "Presentations", "A deck of slides with a clear story, ready to present.",
            "Pellar works out the story the slides tell, writes and lays them out, and gives you a deck that's shown in the browser.",
            "presentation", "Make a presentation for me", "Notes, a report, pictures, your logo",
            {
                {"Topic", "What it's about", CapabilityField::Text},
                {"Audience", "Who you're presenting to", CapabilityField::Line},
                {"Length", "Slides, or minutes", CapabilityField::Line},
                {"Key points", "What they must take away", CapabilityField::Text},
            }},
        {"films", "Films", "A short film: written, storyboarded, shot clip by clip and cut.",
            "From a script through a storyboard to clips and a final cut with sound, with the same people and places kept from shot to "
            "shot.",
            "film", "Make a short film for me", "A script, pictures of people and places",
            {
                {"Story", "What happens, in a few lines", CapabilityField::Text},
                {"Length", "Half a minute, a few minutes", CapabilityField::Line},
                {"Look", "Live action, animated, a genre", CapabilityField::Line},
                {"Voices", "Who speaks, and how they sound", CapabilityField::Line},
            }},
        {"graphic-novels", "Graphic Novels", "Comics and manga: pages of panels, drawn and lettered.",
            "A story told in panels: characters designed once and kept the same, pages laid out and drawn, and the words put in.", "comic",
            "Make a graphic novel for me", "A script, pictures of the characters",
            {
                {"Story", "What happens", CapabilityField::Text},
                {"Art style", "Manga, superhero, ink wash", CapabilityField::Line},
                {"Pages", "One page, or a chapter", CapabilityField::Line},
                {"Characters", "Who's in it, and what they look like", CapabilityField::Text},
            }},
        {"games", "Games", "A game you play in the browser, built and tested.",
            "A small game designed, built and tried out: its rules, its look and its controls, played in the browser on this " MACHINE ".",
            "game", "Make a game for me", "A design, pictures to go by",
            {
                {"Kind of game", "A platformer, a puzzle, an arcade game", CapabilityField::Text},
                {"Look", "Pixel art, neon, hand-drawn", CapabilityField::Line},
                {"How it's played", "The goal, and the controls", CapabilityField::Line},
                {"Difficulty", "", CapabilityField::Choice, {"Gentle", "Balanced", "A challenge"}},
            }},
        {"books", "Books", "A book planned and written, chapter by chapter.",
            "A manuscript from an outline to finished chapters, in one voice throughout, set as a book you can read and share.", "book",
            "Write a book for me", "Notes, an outline, a draft",
            {
                {"What it's about", "The idea, or the story", CapabilityField::Text},
                {"Kind", "A novel, a guide, a memoir", CapabilityField::Line},
                {"Length", "", CapabilityField::Choice, {"A short read", "Full length"}},
                {"Voice", "How it should sound", CapabilityField::Line},
            }},
    };
    return all;
}

QString Capability::answer(const CapabilityField &field, const Answers &answers) const
{
    // A question that is missing from the map gives an invalid QVariant, whose text is empty, so
    // it counts as unanswered just like one that holds only spaces. Trimming comes first so that
    // spaces around the undecided text don't turn it into an answer. The comparison is exact: "let
    // the ai decide" would be passed on as the user's own words.
    const QString words = answers[field.name].toString().trimmed();
    return words == undecided ? QString() : words;
}

bool Capability::canStart(const Answers &answers) const
{
    // The check for no questions also guards first(), which must not be called on an empty list.
    // Leaving the first question to the AI isn't enough to start, since answer() returns nothing
    // for it; the other questions may all stay open.
    return fields.isEmpty() || !answer(fields.first(), answers).isEmpty();
}

// Builds the message from paragraphs with an empty line between them: the ask, one for each
// answered question, the files, and a closing sentence if anything was left open. It doesn't check
// canStart() itself. For "music" with "Calm piano" as the mood and "A short clip" as the length,
// it gives "Make a piece of music for me.", "Mood and genre: Calm piano", "Length: A short clip"
// and the closing sentence, because Instruments and Voice are open.
QString Capability::request(const Answers &answers, const QStringList &files) const
{
    // An entry without a blueprint gets the plain sentence: "images" gives "Make a picture for
    // me.", while "websites" gives "Build a website for me, using the website blueprint."
    QStringList paragraphs{ask + (blueprint.isEmpty() ? "" : ", using the " + blueprint + " blueprint") + '.'};
    bool isWhole = true;
    // Going through the questions and not through the answers keeps the catalogue's order, where a
    // QVariantMap would sort by name. Answers whose key matches no question, such as old ones
    // under a former name, are left out.
    for (const CapabilityField &field : fields) {
        // The text is trimmed already, so a line break found in it below lies between two lines of
        // the answer. Such an answer starts on a line of its own; "Espresso" with a line break
        // after it still follows the colon directly.
        const QString words = answer(field, answers);
        if (words.isEmpty())
            isWhole = false;
        else
            paragraphs += (field.said.isEmpty() ? field.name : field.said) + (words.contains('\n') ? ":\n" : ": ") + words;
    }
    // The first dash belongs to the heading and the others come from the separator, so a single
    // file gets its dash too. The paths go in as they were given, which is why they must already
    // be relative to the chat's folder.
    if (!files.isEmpty())
        paragraphs += "Files to use (in this chat's folder):\n- " + files.join("\n- ");
    // One open question is enough for this, and it is said once however many there are. It lets
    // the work go ahead without asking back.
    if (!isWhole)
        paragraphs += "Where I haven't said, choose what suits and go ahead.";
    return paragraphs.join("\n\n");
}
