/*
 * Gathers what a stage made into a text and pictures, sends them to a model, and turns its reply
 * into a short list of notes. material() builds the text around what madeIn() collects, ask()
 * sends it with the fixed instructions, and notes() reads the reply by the form that those
 * instructions demand. Show spends limited room on the files in sorted order, path by path as the
 * stage lists them, and remembers which it couldn't show whole; leftOut() collects again to name
 * these.
 */
#include "Creations/SecondOpinion.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Providers.h"
#include "Sessions/Turns/AgentLoop.h"

#include <QDirIterator>
#include <QRegularExpression>

// notes() depends on the last sentences: the "- " at the start of a line, and the exact words for
// nothing to fix. The 5 is `mostOfNotes`. Change them together.
static const QString instructions =
    "You're giving a second opinion on one stage of a piece of work that another AI model made for a person, before that person is asked "
    "to approve the stage. You're shown what the stage is for, the direction the person agreed to (when there is one), and what was made. "
    "You aren't shown what the person asked for in their own words, so take what the work says of their wishes (who it's for, how long, in "
    "what currency) as given. What the working model was told may hold examples (a sample name, a color's value, a piece of JSON): they "
    "show the form, not what this work has to say. You see the files the stage made, not the conversation: where the working model was "
    "told to tell or ask the person something, that happened out of your sight and isn't yours to check.\n\nSay what the person would want "
    "fixed before approving: where the work doesn't do what the stage or the direction asks, contradicts itself, has a mistake of fact or "
    "arithmetic, wouldn't work, or leaves out something the later stages will need. Later stages aren't done yet, so don't ask for their "
    "work. Don't rewrite anything, don't praise, and don't raise matters of taste.\n\nReply with at most 5 notes, the most important "
    "first, each on a line of its own starting with \"- \": one sentence that names the file or the place and says what's wrong. If "
    "nothing needs fixing, reply with exactly: Nothing to flag.";

// Each file is held to `mostOfFile`, and all of a stage's texts together to `mostOfFiles`, so
// three long files can use up the room.
static constexpr qsizetype mostOfNotes = 5, mostOfInstructions = 8000, mostOfFile = 20'000, mostOfFiles = 60'000, mostPictures = 6,
                           mostNames = 30;

// More than a hint to the model: Show::add() recognizes a shortened file by this ending.
static const QString cutHere = "\n… (cut here)";

static QString cut(const QString &text, qsizetype most)
{
    return Text::shortened(text, most, cutHere);
}

// What a path in the creation's folder holds, by path: the file itself, or all visible ones below a folder but what Python makes of its
// sources.
static QStringList filesAt(const QString &path, const QString &creation)
{
    if (!QFileInfo(path).isDir())
        return QFileInfo::exists(path) && StageChecks::staysInside(path, creation) ? QStringList(path) : QStringList();
    QStringList files;
    QDirIterator walk(path, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext())
        if (const QString file = walk.next(); !file.contains("/__pycache__/") && StageChecks::staysInside(file, creation))
            files.append(file);
    // The walk comes in no set order. Sorting makes it the same each time, which matters because
    // the first files get the room and the picture places.
    files.sort();
    return files;
}

namespace {

// What a stage made, as far as a model can be shown it.
class Show {
public:
    void add(const QString &file, const QString &name);
    QString text() const;

    // In the order in which the text numbers them: “Picture 1” is the first here.
    QList<Attachment> pictures;
    QStringList incomplete; // the names of those that aren't shown, or not to their end

private:
    std::optional<QString> picture(const QString &file, const QString &name);
    std::optional<QString> words(const QString &file);

    QStringList parts_;
    // Those of which nothing is shown. `incomplete` holds these too, and the shortened ones
    // besides.
    QStringList notShown_;
    // What is left for the files still to come; words() takes from it as files are added.
    qsizetype room_ = mostOfFiles; // for texts
};

void Show::add(const QString &file, const QString &name)
{
    static const QStringList pictureEndings{"png", "jpg", "jpeg", "webp"};
    const std::optional<QString> part = pictureEndings.contains(QFileInfo(file).suffix().toLower()) ? picture(file, name) : words(file);
    if (part)
        parts_.append("## " + name + "\n\n" + *part);
    else
        notShown_.append(name);
    // The fence is the one words() puts after the text, so this test and that ending must stay
    // alike.
    if (!part || part->endsWith(cutHere + "\n```"))
        incomplete.append(name);
}

std::optional<QString> Show::picture(const QString &file, const QString &name)
{
    // Further pictures are named as not shown, like those that can't be read.
    if (pictures.size() == mostPictures)
        return {};
    try {
        const std::optional<QByteArray> preview = ImageMarkup::preview(Files::existing(file), 1024);
        if (!preview)
            return {};
        pictures.append({.path = name, .kind = Attachment::Kind::Image, .mediaType = "image/jpeg", .data = *preview});
        // Counted after appending, so numbers start at 1.
        return QString("Picture %1 of those attached.").arg(pictures.size());
    } catch (const Failure &) {
        // One unreadable picture shouldn't cost the whole opinion.
        return {};
    }
}

// Whatever is text, in any language and under any name: the user may be about to let it run.
std::optional<QString> Show::words(const QString &file)
{
    // Once the room is spent, files aren't even read.
    const std::optional<QString> text = room_ > 0 ? Files::textIfReadable(file) : std::nullopt;
    // Embedded data would eat the room without telling the model anything, and a zero character
    // means that it isn't text. Such files are left out whole.
    if (!text || text->contains("base64,") || text->contains(QChar(0)))
        return {};
    // With 50,000 of the 60,000 used, a file of 15,000 is cut to about 10,000 although it's below
    // its own limit.
    const QString kept = cut(*text, std::min(room_, mostOfFile));
    room_ -= Text::count(kept);
    return "```\n" + kept + "\n```";
}

QString Show::text() const
{
    QStringList parts = parts_;
    // With 31 files left out, 30 are named and “and more” stands for the last.
    if (!notShown_.isEmpty())
        parts.append(
            "Also made, not shown here: " + notShown_.mid(0, mostNames).join(", ") + (notShown_.size() > mostNames ? ", and more." : "."));
    return parts.isEmpty() ? "Nothing that can be shown here." : parts.join("\n\n");
}

}

static Show madeIn(const Blueprint::Stage &stage, const Creation &creation)
{
    QStringList files;
    for (const QString &path : stage.produces)
        files += filesAt(creation.folder + '/' + path, creation.folder);
    // A stage may list both a folder and a file in it; that file would otherwise be shown twice
    // and use up room twice.
    files.removeDuplicates();
    Show made;
    for (const QString &file : files)
        made.add(file, StageChecks::name(file, creation.folder));
    return made;
}

QStringList SecondOpinion::leftOut(const Blueprint::Stage &stage, const Creation &creation)
{
    // Reads the files anew under the same limits, so it matches what material() showed as long as
    // they haven't changed in between.
    return madeIn(stage, creation).incomplete;
}

SecondOpinion::Material SecondOpinion::material(
    const Blueprint::Stage &stage, const Creation &creation, const Blueprint &blueprint, const QStringList &earlier)
{
    QStringList parts{
        "# The work\n\n“" + creation.title + "”, made with the " + blueprint.name + " blueprint: " + blueprint.description,
        "# The stage to give an opinion on: " + stage.name + "\n\n" + (stage.description.isEmpty() ? "" : stage.description + "\n\n") +
            "What the model that did the work was told:\n\n" + cut(stage.instructions, mostOfInstructions),
    };
    // The direction stage makes this file itself, so there it isn't something agreed to yet.
    // filesAt() gives nothing when the file is missing or leads out of the creation's folder.
    if (stage.name != "direction")
        if (const QString file = filesAt(creation.folder + "/DIRECTION.md", creation.folder).value(0); !file.isEmpty())
            parts.append("# The direction the person agreed to (DIRECTION.md)\n\n" +
                cut(Files::textIfReadable(file).value_or(""), mostOfInstructions));
    const Show made = madeIn(stage, creation);
    parts.append("# What was made\n\n" + made.text());
    // Without this the model would see the changed work as new and might raise other matters each
    // time.
    if (!earlier.isEmpty())
        parts.append("# Your notes on the version before this one\n\n- " + earlier.join("\n- ") +
            "\n\nThe work has been changed since. Say only what still needs fixing: a note of yours that wasn't dealt with, or something "
            "new.");
    return {.text = parts.join("\n\n"), .pictures = made.pictures};
}

QString SecondOpinion::ask(const Material &material, const Model &model, const QString &apiKey, const ToolContext &context)
{
    const Provider *provider = Providers::named(model.provider);
    if (!provider)
        throw Failure("There's no provider called " + model.provider + '.');
    const ProviderReply reply = AgentLoop::ask(
        material.text, material.pictures, *provider->conversation(apiKey, model, {}, instructions), "opinion", model, context);
    // An empty reply fails as well: taken as an answer, it could look like an opinion without
    // notes.
    if (!reply.http.isSuccess() || reply.text.isEmpty())
        throw Failure(model.name + " didn't answer " + reply.whyFailed());
    return reply.text;
}

QStringList SecondOpinion::notes(const QString &reply)
{
    // Other list marks than the "- " asked for are accepted too: “2) The total is wrong” gives
    // “The total is wrong”. White space must follow the mark, so “-5 is wrong” is no item.
    static const QRegularExpression listed("^(?:[-*•]|\\d+[.)])\\s+(.+)$");
    QStringList lines = reply.split(QRegularExpression("[\\r\\n]"));
    for (QString &line : lines)
        line = Text::trimmedOfSpaces(line);
    // Blank lines go, also those that splitting "\r\n" at both characters makes.
    lines.removeAll("");
    // Only when it stands alone; if notes follow it, they count.
    if (lines.size() == 1 && lines[0].startsWith("nothing to flag", Qt::CaseInsensitive))
        return {};
    QStringList notes;
    for (const QString &line : lines)
        if (const QRegularExpressionMatch match = listed.match(line); match.hasMatch())
            notes.append(match.captured(1));
    // A reply without a list becomes one note, so that nothing said is lost. With a list, lines
    // outside it, such as an introduction, are dropped.
    return notes.isEmpty() ? QStringList(lines.join(' ')) : notes.mid(0, mostOfNotes);
}
