#include "MediaTools/ImagePlan.h"

#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudInference.h"
#include "Providers/Media/GoogleImages.h"
#include "Providers/Media/OpenAIImages.h"
#include "Tools/Shared/ImageTools.h"
#include "Tools/Shared/ModelOffers.h"

#include <QFileInfo>

using Format = ImageRequest::Format;

static QString modelsFile(const ToolContext &context)
{
    return context.models.value_or(AddedModels::file());
}

namespace {

struct Chosen {
    ImageModel model;
    // Holds the quality asked for when the user's choice isn't of that quality. It stays empty
    // when the agent's own model or the standard one is taken, even if a quality was asked for.
    std::optional<ModelQuality> missing{};
};

}

// The agent's own model comes first, then the user's, then the usual one.
static Chosen chosen(bool isDraft, const std::optional<ModelQuality> &quality, const ToolContext &context)
{
    const Agent::Purpose purpose = isDraft ? Agent::Purpose::Sketch : Agent::Purpose::Image;
    if (const std::optional<ImageModel> own = ImageModels::named(context.agent.models.value(purpose)))
        return {*own};
    // A choice that isn't as wanted is still used. If premium was asked for and the choice falls
    // short, missing becomes premium, and of() turns that into a note for the agent.
    if (const auto choice = AddedModels::choice(ModelCategory::Image, quality, ImageModels::named, modelsFile(context)))
        return {choice->model, choice->isAsWanted ? std::nullopt : quality};
    return {ImageModels::standard(isDraft)};
}

// An added model that can make what the chosen one can't.
static std::optional<ImageModel> standIn(bool isDraft, const ToolContext &context)
{
    // The first model whose quality fits the purpose is returned at once: economic for a draft,
    // premium for a final picture. Failing that, the first usable one in the list is the fallback,
    // and an empty result means there was none.
    std::optional<ImageModel> first;
    for (const AddedModel &added : AddedModels::all(modelsFile(context))) {
        const std::optional<ImageModel> model =
            added.category == ModelCategory::Image ? ImageModels::named(added.reference()) : std::nullopt;
        if (!model || model->provider == "google")
            continue;
        if (added.quality == (isDraft ? ModelQuality::Economic : ModelQuality::Premium))
            return model;
        if (!first)
            first = model;
    }
    return first;
}

QList<AddedModel> ImagePlan::capable()
{
    QList<AddedModel> models = ModelOffers::known(ModelCategory::Image);
    models.removeIf([](const AddedModel &model) { return model.provider == "google"; });
    return models;
}

// Builds the failure and leaves the throwing to of(). The reason is picked in order: a capable
// model that the user declined, then the best one ModelOffers finds, then the plain sentence about
// the missing key.
static ImageLack lack(const ImageModel &model, const QString &need, bool isDraft, const ToolContext &context)
{
    const QList<AddedModel> capable = ImagePlan::capable();
    const QSet<QString> declined = AddedModels::declined(modelsFile(context));
    // The reference is lowered before the lookup, so a match needs the declined references to be
    // in lowercase.
    const auto refused =
        std::ranges::find_if(capable, [&](const AddedModel &other) { return declined.contains(other.reference().toLower()); });
    QString reason = "The models that can are OpenAI's, and there's no OpenAI key in the app.";
    if (refused != capable.end())
        reason = "The user was offered " + refused->name + " for this, which can, and said no.";
    else if (const std::optional<AddedModel> best = ModelOffers::best(capable, ModelQuality::Economic, context))
        reason = best->name + " could, and the user has a key for it, but no one is here to be asked to add it.";
    // The model's name, the need and the draft flag travel beside the sentence, so whoever catches
    // this needn't take the text apart.
    return ImageLack(model.name + " can't make " + need + ". " + reason +
            " Don't ask for this again here: find another way (a vector can be written as an SVG file directly, with write_file; anything "
            "else can be made as a png), and tell the user what you did instead, and why.",
        model.name, need, isDraft);
}

namespace {

// The wishes of one call, for one model.
class Wishes {
public:
    // The provider flags are worked out from the model once, so another model needs a new Wishes.
    Wishes(const ToolInput &input, const ImageModel &model, bool isDraft, bool isEdit) :
        input_(input), model_(model), isDraft_(isDraft), isEdit_(isEdit), isGoogle_(model.provider == "google"),
        isHosted_(model.provider == CloudInference::image().provider)
    {
    }

    // All that has nothing to do with files.
    ImageRequest request() const
    {
        // Format and transparency have to be set before the helpers run, because beSimple, setSize
        // and setCare read them from the request.
        ImageRequest request{.model = model_, .prompt = said("prompt")};
        if (request.prompt.isEmpty())
            throw Failure(isEdit_ ? "Say what to change, in prompt." : "Say what to draw, in prompt.");
        if (const QString name = said("format").toLower(); !name.isEmpty()) {
            const std::optional<Format> format = valueNamed<Format>(name);
            if (!format)
                throw Failure("A format is png, jpeg, webp, svg or gif.");
            request.format = *format;
        }
        request.transparent = JsonObject::boolean(input_.fields(), "transparent").value_or(false);
        // This runs before size and quality are judged, so a hosted model refuses every extra with
        // one sentence, whether or not its value would be valid.
        if (isHosted_)
            beSimple(request);
        setSize(request);
        // For Google's models quality and complexity aren't read, and no author is set.
        if (!isGoogle_)
            setCare(request);
        if (request.transparent && request.format != Format::PNG && request.format != Format::WebP)
            throw Failure("A transparent background needs the png or webp format.");
        // The frame fields are read for a gif only; with another format they have no effect, even
        // when out of range.
        if (request.format == Format::GIF)
            setFrames(request);
        return request;
    }

private:
    QString said(const char *name) const { return input_.text(name); }

    void beSimple(const ImageRequest &request) const
    {
        // No size and auto both count as automatic, and so does an empty reference list. A quality
        // or complexity is refused whatever it says.
        const QString size = said("size");
        const bool hasReferences = !JsonObject::texts(input_.fields(), "references").value_or(QStringList()).isEmpty();
        if (request.format != Format::PNG || isEdit_ || (!size.isEmpty() && size != "auto") || !said("quality").isEmpty() ||
            !said("complexity").isEmpty() || request.transparent || hasReferences)
            throw Failure("Pellar Cloud Image supports new PNG images from a text prompt with automatic settings.");
    }

    void setSize(ImageRequest &request) const
    {
        // Without a size, or with auto in any case, request.size stays unset. For an edit keepSize
        // may fill it in later; otherwise permission() shows it as the picture's own size.
        const QString size = said("size"), lower = size.toLower();
        if (size.isEmpty() || lower == "auto")
            return;
        // Google's requests skip this check and are judged as a whole in of(). The size is checked
        // as typed but stored in lowercase, so a passing 1024X1024 is kept as 1024x1024.
        if (!isGoogle_)
            if (const std::optional<QString> problem = OpenAIImages::problem(size, request.format == Format::GIF))
                throw Failure(*problem);
        request.size = lower;
    }

    void setCare(ImageRequest &request) const
    {
        // Only an svg gets an author, and permission() tells the user that it costs a little more.
        if (request.format == Format::SVG)
            request.author = isDraft_ ? "gpt-6-luna" : "gpt-6.1-sol";
        // A quality that is given wins over the draft's default. Without one, a draft gets low
        // unless the model is hosted, and a final picture stays unset, which permission() shows as
        // auto.
        if (const QString quality = said("quality"); !quality.isEmpty()) {
            if (!OpenAIImages::qualities.contains(quality))
                throw Failure("A quality is one of: " + OpenAIImages::qualities.join(", ") + '.');
            request.quality = quality;
        } else if (isDraft_ && !isHosted_) {
            request.quality = "low";
        }
        if (const QString complexity = said("complexity"); !complexity.isEmpty()) {
            if (!OpenAIImages::complexities.contains(complexity))
                throw Failure("A complexity is low, medium or high.");
            request.complexity = complexity;
        }
    }

    void setFrames(ImageRequest &request) const
    {
        // An absent field gives an empty result and leaves the request's field unset. Both limits
        // are allowed, so 2 and 16 frames pass while 1 and 17 fail. The 64-bit value is checked
        // before it narrows to int, so a huge number is refused and can't wrap into the range.
        const auto within = [&](const char *name, int least, int most, const char *problem) -> std::optional<int> {
            const std::optional<qint64> value = JsonObject::integer(input_.fields(), name);
            if (value && (*value < least || *value > most))
                throw Failure(problem);
            return value;
        };
        request.frames = within("frames", 2, 16, "A gif has 2 to 16 frames.");
        request.frameMilliseconds = within("frame_ms", 20, 2000, "A gif's frames show for 20 to 2000 milliseconds each.");
    }

    // These two are references, so a Wishes must not outlive the input or the model. of() keeps to
    // that by using each one within a single statement.
    const ToolInput &input_;
    const ImageModel &model_;
    const bool isDraft_, isEdit_, isGoogle_, isHosted_;
};

}

static QList<InputPicture> picturesOf(const ToolInput &input, const ImageRequest &request, bool isEdit, const ToolContext &context)
{
    QStringList names = JsonObject::texts(input.fields(), "references").value_or(QStringList());
    if (isEdit) {
        const QString changed = input.text("image");
        if (changed.isEmpty())
            throw Failure("Name the picture to change, in image.");
        // The picture to change goes ahead of the references, because of() takes the size from the
        // first one. Changing a.png with references b.png and c.png gives a, b, c.
        names.prepend(changed);
    }
    // For an edit the list already holds the changed picture, so asking for an svg fails here even
    // without references.
    if (request.format == Format::SVG && !names.isEmpty())
        throw Failure(
            "An svg is drawn from the prompt alone: it can't start from other pictures. Draw it as png, or leave the references out.");
    QList<InputPicture> pictures;
    // The first name that isn't accepted throws, so one bad reference stops the whole plan.
    for (const QString &name : names)
        pictures.append(InputPicture::named(name, context));
    return pictures;
}

// A changed picture stays as large as it was, where the model can make that.
static void keepSize(ImageRequest &request, const InputPicture &picture)
{
    // A size that was asked for wins, and a gif is left alone. In both cases the picture isn't
    // read, as picture.size() has to open the file.
    const std::optional<QSize> size = request.size || request.format == Format::GIF ? std::nullopt : picture.size();
    if (!size)
        return;
    const QString same = QString("%1x%2").arg(size->width()).arg(size->height());
    // A picture of 1536 by 1024 asks for 1536x1024. If OpenAIImages finds a problem with that, the
    // size stays unset and the call goes on without a failure.
    if (request.model.provider == "google" || !OpenAIImages::problem(same, false))
        request.size = same;
}

static Destination destination(const QString &named, Format format, const ToolContext &context)
{
    if (named.isEmpty())
        throw Failure("Say where to save it, in file (in this session's folder).");
    const QFileInfo asked(PathPattern::resolved(named, context.folder));
    const QString ending = asked.suffix().toLower();
    // A wrong ending is replaced, not added to: art.v2.jpg asked for as a png becomes art.v2.png,
    // since completeBaseName drops only what follows the last dot.
    const bool isRight = ending == fileExtension(format) || ending == nameOf(format);
    const QString path = isRight ? asked.filePath() : asked.path() + '/' + asked.completeBaseName() + '.' + fileExtension(format);
    // The folder check is made on the path with its final ending, so it judges the very path that
    // is handed on for saving.
    if (!ImageTools::isInFolders(path, context))
        throw Failure(
            "Pictures are saved in this session's folder (" + PathPattern::abbreviated(context.folder) + "): give a path inside it.");
    return Destination::at(path, named, context);
}

static QList<ImageMarkup::Mark> marksOf(const ToolInput &input)
{
    using Mark = ImageMarkup::Mark;
    const Json &list = JsonObject::list(input.fields(), "marks");
    QList<Mark> marks;
    // One entry that isn't an object makes the whole list count as no marks, whereas an object
    // with bad numbers fails below.
    if (!std::ranges::all_of(list, [](const Json &mark) { return mark.is_object(); }))
        return marks;
    for (const Json &mark : list) {
        // A field without a usable number becomes -1, which lies outside each allowed range, so
        // one test below catches missing and wrong values alike.
        const auto fraction = [&](const char *name) { return JsonObject::number(mark, name).value_or(-1); };
        const Mark read{.shape = JsonObject::text(mark, "shape") == "box" ? Mark::Shape::Box : Mark::Shape::Circle,
            .x = fraction("x"),
            .y = fraction("y"),
            .width = fraction("width"),
            .height = fraction("height")};
        // x and y may be 0, but width and height may not, as such a mark would cover nothing.
        if (!(read.x >= 0 && read.x <= 1 && read.y >= 0 && read.y <= 1 && read.width > 0 && read.width <= 1 && read.height > 0 &&
                read.height <= 1))
            throw Failure(
                "A mark needs x, y, width and height, each a fraction of the picture from 0 to 1 (x and y from its top left corner).");
        marks.append(read);
    }
    return marks;
}

ImagePlan ImagePlan::of(const ToolInput &input, const ToolContext &context, bool isEdit)
{
    const bool isDraft = input.checked().text("use") != "final";
    const Chosen chosen = ::chosen(isDraft, AddedModels::quality(input.text("model")), context);
    ImagePlan plan{.request = Wishes(input, chosen.model, isDraft, isEdit).request(), .isEdit = isEdit, .missing = chosen.missing};
    if (const std::optional<QString> need = ImageModels::lack(chosen.model, plan.request)) {
        const std::optional<ImageModel> other = standIn(isDraft, context);
        if (!other)
            throw lack(chosen.model, *need, isDraft, context);
        // The request is built anew rather than given another model, because its size check,
        // quality and author depend on the provider.
        plan.request = Wishes(input, *other, isDraft, isEdit).request();
        plan.note = "It was made with " + other->name + ": " + chosen.model.name + " can't make " + *need + '.';
    }
    if (chosen.missing)
        plan.note = (AddedModels::note(*chosen.missing, plan.request.model.name, "pictures") + ' ' + plan.note).trimmed();
    // Only the first choice can be Google's at this point, since standIn() passes that provider
    // over.
    if (plan.request.model.provider == "google")
        if (const std::optional<QString> problem = GoogleImages::problem(plan.request))
            throw Failure(*problem);

    plan.pictures = picturesOf(input, plan.request, isEdit, context);
    // For an edit picturesOf either throws or returns at least one picture, so first() has
    // something to return.
    if (isEdit)
        keepSize(plan.request, plan.pictures.first());
    plan.file = destination(input.text("file"), plan.request.format, context);
    // Marks belong to an edit alone. A new picture with references gets an opening sentence before
    // the prompt instead, and without references the prompt stays as the agent wrote it.
    if (isEdit)
        plan.marks = marksOf(input);
    else if (!plan.pictures.isEmpty())
        plan.request.prompt =
            "Draw a new picture, keeping to the reference pictures given for who and what things look like and for the style. "
            "The new picture: " +
            plan.request.prompt;
    return plan;
}

PermissionRequest ImagePlan::permission() const
{
    // The subject is the model's id and the quality, with auto when none is set. The wide rule
    // below has the same id followed by a star, so it relies on the id coming first.
    const QString &model = request.model.id, subject = model + ' ' + request.quality.value_or("auto");
    QStringList lines{"", request.prompt, "→ " + PathPattern::abbreviated(file.path),
        request.model.name + " · " + request.size.value_or("its own size") + " · " + nameOf(request.format)};
    QStringList names;
    for (const InputPicture &picture : pictures)
        names.append(picture.fileName());
    // For an edit this list starts with the changed picture and goes on with its references.
    if (!names.isEmpty())
        lines.append((isEdit ? "From " : "Keeping to ") + names.join(", "));
    if (request.author)
        lines.append("Written as shapes by " + *request.author + ", which costs a little more");
    return file.with({.tool = "Image",
        .subject = subject,
        .actions = {{{subject}}},
        .question = (isEdit ? "Change" : "Make") + QString(" this picture? It costs a little each time."),
        .preview = lines.join('\n'),
        .wideRules = {"Image(" + model + " *)"}});
}
