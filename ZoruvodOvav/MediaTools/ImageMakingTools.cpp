#include "MediaTools/ImageMakingTools.h"

#include "MediaTools/ImagePlan.h"
#include "Platform/Text.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudInference.h"
#include "Providers/Media/GoogleImages.h"
#include "Providers/Media/OpenAIImages.h"
#include "Tools/Shared/ImageTools.h"
#include "Tools/Shared/ModelOffers.h"
#include "Tools/Shared/PaidWork.h"
#include "Web/SVGPicture.h"

#include <QFileInfo>

static constexpr int edge = 1536;

const ToolDefinition &GenerateImageTool::definition() const
{
    static const ToolDefinition definition{.name = "generate_image",
        .description =
            "Draw a picture from a description and save it as a file in this session's folder. Use it when the task calls for a picture "
            "that doesn't exist yet: an illustration, a panel, an icon, a diagram that's drawn rather than written. To change a picture "
            "that exists, use edit_image. Describe the picture itself, concretely: the subject, where things are, the style, the light, "
            "the colors; say what to leave out. Words inside pictures often come out wrong, so add text afterwards (in a page, or as SVG) "
            "unless it's a word or two. Pass `references` (character sheets, a style sample) when the picture has to match others. `use` "
            "says what it's for: \"draft\" is fast and cheap, for trying things; \"final\" is slower and more detailed, for what will be "
            "kept. It's made with the model the user has chosen for pictures, which is right for nearly everything: leave `model` out. "
            "Each picture costs the user money, so don't make more than the task needs. A picture takes from twenty seconds to a few "
            "minutes (longer with references), and they're made one at a time. You're shown the result: check it before relying on it.",
        .inputSchema = R"json({"type": "object", "properties": {
"prompt": {"type": "string", "description": "What to draw"},
"file": {"type": "string", "description": "Where to save it, in this session's folder, e.g. panels/01.png. Its ending follows the format"},
"use": {"type": "string", "enum": ["draft", "final"], "description": "draft (fast) or final (detailed). Default: draft"},
"model": {"type": "string", "enum": ["economic", "premium"], "description": "Leave out, for the user's default model. economic: a cheaper model, for many throwaway tries. premium: a better one, only when the default can't do what's needed (fine detail, a crowded scene, words that must be right). One the user has added is used; if they've added none of that kind, their default is, and the result says so"},
"size": {"type": "string", "description": "WIDTHxHEIGHT, e.g. 1024x1024, 1536x1024 (wide), 1024x1536 (tall); edges in multiples of 16. For a gif it's one frame's size, and frames have to be small: 512x512 or less for more than a few frames. Default: the model's choice"},
"quality": {"type": "string", "enum": ["low", "medium", "high", "xhigh", "max"], "description": "How finely it's rendered. Default: low for a draft, the model's choice for a final"},
"complexity": {"type": "string", "enum": ["low", "medium", "high"], "description": "How much the model plans first; high helps crowded scenes and exact layouts, and is slower. Default: high"},
"format": {"type": "string", "enum": ["png", "jpeg", "webp", "svg", "gif"], "description": "png (default); svg for flat vector art that will be scaled or edited: icons, logos, simple illustrations (a second model writes the shapes, which costs more, and it can't be used as a reference or changed with edit_image afterwards); gif for a short animation"},
"transparent": {"type": "boolean", "description": "A transparent background (png or webp)"},
"references": {"type": "array", "description": "Pictures (png, jpeg or webp, in this session's folder) the new one has to match: the same characters, the same style", "items": {"type": "string"}},
"frames": {"type": "integer", "description": "For a gif: how many frames, 2 to 16 (default 9)"},
"frame_ms": {"type": "integer", "description": "For a gif: how long each frame shows, 20 to 2000 milliseconds (default 200)"}
}, "required": ["prompt", "file"]})json",
        .strict = false};
    return definition;
}

const ToolDefinition &EditImageTool::definition() const
{
    static const ToolDefinition definition{.name = "edit_image",
        .description =
            "Change a picture that exists (a png, jpeg or webp in this session's folder) and save the result. Say what to change and what "
            "must stay as it is. To point at a place, add `marks`: each is a circle or a box around the part meant, given as fractions of "
            "the picture (x and y from its top left corner, then width and height, all 0 to 1); look at the picture with view_image first "
            "to place them. `references` are other pictures the result has to match. Save to a new file unless the user wants the old one "
            "replaced. `use` picks the model as for generate_image: \"final\" keeps the rest of the picture more faithfully. With format "
            "gif, the picture is animated. The user is asked first, and each change costs them money.",
        .inputSchema = R"json({"type": "object", "properties": {
"image": {"type": "string", "description": "The picture to change, in this session's folder"},
"prompt": {"type": "string", "description": "What to change, and what to keep"},
"file": {"type": "string", "description": "Where to save the result, e.g. panels/01-fixed.png"},
"marks": {"type": "array", "description": "Where to change it: shapes around the parts meant", "items": {"type": "object", "properties": {"shape": {"type": "string", "enum": ["circle", "box"]}, "x": {"type": "number", "description": "Its left edge, as a fraction of the picture's width (0 to 1)"}, "y": {"type": "number", "description": "Its top edge, as a fraction of the picture's height (0 to 1)"}, "width": {"type": "number", "description": "A fraction of the picture's width"}, "height": {"type": "number", "description": "A fraction of the picture's height"}}, "required": ["x", "y", "width", "height"]}},
"references": {"type": "array", "description": "Other pictures the result has to match", "items": {"type": "string"}},
"use": {"type": "string", "enum": ["draft", "final"], "description": "draft (fast) or final (detailed, and truer to the rest of the picture). Default: draft"},
"quality": {"type": "string", "enum": ["low", "medium", "high", "xhigh", "max"]},
"complexity": {"type": "string", "enum": ["low", "medium", "high"]},
"format": {"type": "string", "enum": ["png", "jpeg", "webp", "gif"], "description": "png (default); gif animates the picture"},
"frames": {"type": "integer", "description": "For a gif: how many frames, 2 to 16"},
"frame_ms": {"type": "integer", "description": "For a gif: how long each frame shows, in milliseconds"}
}, "required": ["image", "prompt", "file"]})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> ImageTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return ImagePlan::of(input, context, isEdit_).permission();
}

void ImageTool::prepare(const ToolInput &input, const ToolContext &context) const
{
    if (!context.offers)
        return;
    try {
        const ImagePlan plan = ImagePlan::of(input, context, isEdit_);
        ModelOffers::settle(ModelCategory::Image, plan.request.model.reference(), plan.request.model.name, plan.missing, context);
    } catch (const ImageLack &lack) {
        ModelOffers::settle(
            lack.need, lack.model, ImagePlan::capable(), lack.isDraft ? ModelQuality::Economic : ModelQuality::Premium, context);
    } catch (const Failure &) {
        // The agent hears of it when the call asks to run.
    }
}

QString ImageTool::summary(const ToolInput &input) const
{
    QStringList parts = input.written({"file", "use"});
    parts.removeAll("");
    return parts.join(" · ");
}

// Draws the marks on a layer of their own. False when the picture can't be read.
static bool addMarks(ImageRequest &request, const QList<ImageMarkup::Mark> &marks)
{
    const std::optional<QSize> size = ImageMarkup::size(request.images.first().data);
    request.markup = size ? ImageMarkup::overlay(size->width(), size->height(), marks) : std::nullopt;
    request.prompt.prepend("The red marks on the markup layer show where: ");
    return request.markup.has_value();
}

static ImageResult drawn(const ImageRequest &request, const QString &key, const QString &models, PaidWork &work)
{
    if (request.model.provider == CloudInference::image().provider)
        return CloudInference::make(request, CloudRouting::route(models));
    if (request.model.provider == "google")
        return GoogleImages::make(request, key, work.retries());
    return OpenAIImages::make(request, key, work.retries());
}

// Only Google's prices are known.
static std::function<void()> counting(const ImageRequest &request, const ToolContext &context)
{
    const double cost = request.model.provider == "google" ? GoogleImages::cost(request) : 0;
    if (!context.usage || cost <= 0)
        return {};
    return [usage = *context.usage, call = context.paidCall("image", request.model.id, cost)] { usage.add(call); };
}

static QString factsOf(const ImageResult &result, const ImageModel &model)
{
    QStringList facts;
    if (const std::optional<QSize> size = ImageMarkup::size(result.data))
        facts.append(QString("%1×%2").arg(size->width()).arg(size->height()));
    facts.append(QString(nameOf(result.format)).toUpper());
    if (model.provider != CloudInference::image().provider)
        facts.append(Text::number(result.outputTokens) + " tokens out" +
            (result.svgTokens > 0 ? " + " + Text::number(result.svgTokens) + " to write it" : QString()));
    return facts.join(" · ");
}

namespace {

struct Shown {
    std::optional<QByteArray> picture;
    QString check; // what the agent is to make of it
};

}

static Shown shown(const QString &file, const ImageResult &result, bool isEdit, const ToolContext &context)
{
    if (result.format == ImageRequest::Format::SVG) {
        try {
            return {SVGPicture::picture(file, QFileInfo(file).path(), edge, {0, 0, 1, 1}, ImageTools::mayRead(context)),
                "It's shown here, drawn as a picture. It's vector shapes written as text: edit the file to change it."};
        } catch (const Failure &) {
            return {{}, "It's vector shapes written as text: look at it with view_image, and edit the file to change it."};
        }
    }
    const std::optional<QByteArray> picture = ImageMarkup::preview(result.data, edge);
    if (!picture)
        return {{}, "It couldn't be shown here: look at it with view_image before relying on it."};
    if (result.format == ImageRequest::Format::GIF)
        return {picture, "Its first frame is shown here. Check it shows what was asked."};
    return {picture, QString("It's shown here. Check it shows what was asked") + (isEdit ? ", and that the rest is as it was." : ".")};
}

static ToolOutput saved(const QString &file, const ImageResult &result, const ImagePlan &plan, const ToolContext &context)
{
    const QString path = PathPattern::abbreviated(file), facts = factsOf(result, plan.request.model);
    const Shown shown = ::shown(file, result, plan.isEdit, context);
    ToolOutput output{.text = "Saved " + path + " (" + facts + ", made with " + plan.request.model.name + "). " + shown.check +
            Text::following(" ", plan.note),
        .summary = path + " · " + facts};
    if (shown.picture)
        output.pictures.append({path, Attachment::Kind::Image, "image/jpeg", *shown.picture});
    return output;
}

ToolOutput ImageTool::run(const ToolInput &input, const ToolContext &context) const
{
    static StoppableGate oneAtATime;
    const ImagePlan plan = ImagePlan::of(input, context, isEdit_);
    context.holdTo(plan.permission());
    if (!context.apiKey)
        return ToolOutput::refused("Making pictures isn't available here.", "Not available");
    ImageRequest request = plan.request;
    for (const InputPicture &picture : plan.pictures)
        request.images.append(isEdit_ && request.images.isEmpty() ? picture.toChange() : picture.toKeepTo());
    if (!plan.marks.isEmpty() && !addMarks(request, plan.marks))
        return ToolOutput::refused(
            request.images.first().fileName + " couldn't be read as a picture, so it couldn't be marked.", "Not a picture");

    const QString key = context.apiKey({.provider = request.model.provider, .id = request.model.id, .name = request.model.name});
    const auto result = std::make_shared<ImageResult>();
    PaidWork::Order order{.file = plan.file.path, .replaces = plan.file.replaced, .count = counting(request, context)};
    order.make = [=, models = context.models.value_or(AddedModels::file())](PaidWork &work) {
        *result = drawn(request, key, models, work);
        return PaidWork::Made{result->data};
    };
    try {
        const PaidWork::Result made = PaidWork::run(order, context, &oneAtATime);
        if (const auto *end = std::get_if<ToolOutput>(&made))
            return *end;
        const QString file = std::get<QString>(made);
        return PaidWork::answer(file, [&] { return saved(file, *result, plan, context); });
    } catch (const ImageFailure &failure) {
        return ToolOutput::refused(
            failure.message(), failure.blocked() ? "Refused by the provider" : Text::shortened(failure.message(), 110));
    }
}
