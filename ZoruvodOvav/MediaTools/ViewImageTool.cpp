/*
 * Shows a picture file to the agent as a JPEG, whole or cut to a region. run() checks the region,
 * reads the file and notes it in the read marks, then takes one of two paths: an svg goes to
 * drawing(), anything else is measured, cropped if asked and scaled by ImageMarkup. What goes
 * wrong in reading or drawing comes back as a refusal that the agent can act on, not as an
 * exception.
 */
#include "MediaTools/ViewImageTool.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Sessions/Saved/ReadMarks.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Shared/ImageTools.h"
#include "Web/SVGPicture.h"

#include <QFileInfo>

// Both paths use this one value, for the drawn svg and for the preview of other pictures.
static constexpr int edge = 1536;

const ToolDefinition &ViewImageTool::definition() const
{
    static const ToolDefinition definition{.name = "view_image",
        .description = "Look at a picture file (png, jpeg, webp, gif or svg; for a gif, its first frame). Use it to check a picture before "
                       "changing or relying on it, to place marks for edit_image, or when the user points you at one. Large pictures are "
                       "shown smaller. An svg is drawn as a browser draws it, with the pictures it links to, so use it to check an svg you "
                       "wrote (a page, a diagram); to read or change what's in one, use read_file and edit_file. To see a part of a "
                       "picture larger (small lettering, one panel of a tall page), give `region`.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The picture's path; a relative one starts in this session's folder"},
"region": {"type": "object", "description": "A part of the picture to show larger, in fractions of it (0 to 1): x and y of its top left corner, then width and height. The top third: {\"x\": 0, \"y\": 0, \"width\": 1, \"height\": 0.34}", "properties": {"x": {"type": "number"}, "y": {"type": "number"}, "width": {"type": "number"}, "height": {"type": "number"}}, "required": ["x", "y", "width", "height"]}
}, "required": ["path"]})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> ViewImageTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return FileTool::request("Read", FileTool::path(input, context), "Look at this picture?");
}

QString ViewImageTool::summary(const ToolInput &input) const
{
    return FileTool::summary(input);
}

static QString noteOn(const std::optional<QRectF> &region)
{
    return region ? " (the part asked for, larger)" : "";
}

// It may show the pictures that lie around it, as far as the session may read them unasked.
static ToolOutput drawing(const QString &file, const std::optional<QRectF> &region, const ToolContext &context)
{
    const QString path = PathPattern::abbreviated(file);
    // The ground starts as the file's own folder and widens to the first session folder that holds
    // it. For /work/a/b.svg in a session on /work it is /work, not /work/a.
    QString ground = QFileInfo(file).path();
    const QStringList folders = ImageTools::folders(context);
    if (const auto own = std::ranges::find_if(folders, [&](const QString &folder) { return Files::isAtOrIn(file, folder); });
        own != folders.end())
        ground = *own;
    try {
        const QSizeF size = SVGPicture::size(Files::existingText(file));
        // Without a region the full square from 0 to 1 is passed, which means the whole picture.
        const QByteArray picture =
            SVGPicture::picture(file, ground, edge, region.value_or(QRectF(0, 0, 1, 1)), ImageTools::mayRead(context));
        // The cast cuts fractions off, so a width of 300.7 is reported as 300.
        const QString facts = QString("%1×%2").arg(int(size.width())).arg(int(size.height()));
        return {.text = path + ", an svg of " + facts + ", drawn here as a picture" + noteOn(region) +
                ". To change it, edit the file: it's text.",
            .summary = path + " · " + facts + " · svg",
            .pictures = {{path, Attachment::Kind::Image, "image/jpeg", picture}}};
    } catch (const Failure &) {
        // A failure while reading, measuring or drawing ends in this one refusal.
        return ToolOutput::refused(
            path + " couldn't be drawn: read it with read_file and check it's a whole, well-formed svg.", "Not drawn");
    }
}

static std::optional<QByteArray> contentsOf(const QString &file)
{
    constexpr qint64 largest = 1'000'000'000;
    try {
        return Files::read(file, largest);
    } catch (const Failure &) {
        // A read that fails is turned into an empty result, so run() answers it just as it does a
        // missing file.
        return {};
    }
}

ToolOutput ViewImageTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString file = FileTool::judgedPath(input, context), path = PathPattern::abbreviated(file), lower = file.toLower();
    const Json &fields = input.fields();
    std::optional<QRectF> region;
    // A region that isn't an object is ignored and the whole picture is shown, while an object
    // with unusable fractions is refused.
    if (const auto asked = fields.find("region"); asked != fields.end() && asked->is_object()) {
        region = ImageTools::region(*asked);
        if (!region)
            return ToolOutput::refused(
                "A region is x, y, width and height as fractions of the picture, from its top left corner, all within 0 to 1.",
                "Not a region");
    }
    // This is done for an svg as well, though drawing() opens the file again, so that a missing
    // file is reported as missing and not as a malformed svg.
    const std::optional<QByteArray> picture = contentsOf(file);
    if (!picture)
        return ToolOutput::refused("There's no file at " + path + '.', "Not found");
    // Reached only once the file has been read, and before either path shows it.
    // context.outsideContent must be set, as it is dereferenced here.
    ReadMarks::take(file, *context.outsideContent);
    if (lower.endsWith(".svg"))
        return drawing(file, region, context);

    const std::optional<QSize> size = ImageMarkup::size(*picture);
    // If the picture can't be measured, neither the crop nor the preview is tried, and the refusal
    // below answers.
    const std::optional<QByteArray> part = size && region ? ImageMarkup::cropped(*picture, *region) : std::nullopt;
    const std::optional<QByteArray> shown = size ? ImageMarkup::preview(part.value_or(*picture), edge) : std::nullopt;
    if (!shown)
        return ToolOutput::refused(path + " isn't a picture that can be shown (png, jpeg, webp, gif or svg).", "Not a picture");
    // These are the measures of the whole file, not of the region or the preview: a 4000 by 3000
    // photo is reported so even when it is shown smaller.
    const QString facts = QString("%1×%2").arg(size->width()).arg(size->height());
    // The remark about animation goes by the file's ending alone.
    return {.text = path + ", " + facts + " pixels" + noteOn(region) +
            (lower.endsWith(".gif") ? " (an animation: this is its first frame)." : "."),
        .summary = path + " · " + facts,
        .pictures = {{path, Attachment::Kind::Image, "image/jpeg", *shown}}};
}
