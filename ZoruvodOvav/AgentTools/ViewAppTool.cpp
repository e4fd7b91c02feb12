#include "AgentTools/ViewAppTool.h"

#include "Creations/Kinds/Apps/Apps.h"
#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Tools/Shared/CreationTools.h"

const ToolDefinition &ViewAppTool::definition() const
{
    static const ToolDefinition definition{.name = "view_app",
        .description = "Look at a screen of an app you're building (a creation made with the app blueprint): the sample of that name in "
                       "the app's Samples.js, with its sample data, drawn in a window that's never shown, in a few seconds. You're shown "
                       "the screen as it starts; you can't click or type in it, so give a screen a sample for each state worth seeing. If "
                       "the code has errors, you get them. The picture is kept in the creation's screenshots folder (look closer at a part "
                       "of it with view_image and `region`). Use it after writing or changing a screen, in dark as well as light.",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. habits"},
"screen": {"type": "string", "description": "The sample's name, as Samples.js and app.json have it, e.g. today"},
"appearance": {"type": "string", "enum": ["light", "dark"], "description": "Light if left out"},
"width": {"type": "integer", "description": "The window's width in points: 1100 if left out"},
"height": {"type": "integer", "description": "The window's height in points: 720 if left out"}
}, "required": ["creation", "screen"]})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> ViewAppTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return CreationTools::requestToRunApp(input.checked().text("creation"), context);
}

QString ViewAppTool::summary(const ToolInput &input) const
{
    QStringList parts = input.written({"creation", "screen"});
    if (JsonObject::text(input.fields(), "appearance") == "dark")
        parts.append("dark");
    return parts.join(" · ");
}

ToolOutput ViewAppTool::run(const ToolInput &input, const ToolContext &context) const
{
    const auto found = CreationTools::find(input.checked().text("creation"), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    const auto &[creation, blueprint] = std::get<CreationTools::Found>(found);
    if (!blueprint.makesApps())
        return ToolOutput::refused(creation.title + " isn't an app (it was made with the " + blueprint.name +
                " blueprint): view_app shows apps made with the app blueprint.",
            "Not an app");
    context.holdTo(CreationTools::appRequest(creation.handle, context));
    const QString screen = input.text("screen");
    if (screen.isEmpty())
        return ToolOutput::refused("Say which screen: a sample's name.", "Not a screen");
    const bool isDark = input.text("appearance") == "dark";
    const std::optional<qint64> width = JsonObject::integer(input.fields(), "width"),
                                height = JsonObject::integer(input.fields(), "height");
    std::optional<QSize> size;
    if (width && height)
        size = QSize(int(std::clamp<qint64>(*width, 300, 3000)), int(std::clamp<qint64>(*height, 200, 3000)));

    context.report({AgentEvent::Status{"Drawing " + screen}});
    QString file;
    try {
        file = Apps::oneAtATime().run([&] { return Apps::pictures(creation.folder, {screen}, isDark, size); }).first().file;
    } catch (const Failure &failure) {
        return ToolOutput::refused(failure.message(), Text::first(failure.message(), 100).section('\n', 0, 0));
    }
    const QString place = PathPattern::abbreviated(file);
    const QImage picture = QImage::fromData(Files::read(file).value_or(QByteArray()));
    const std::optional<QByteArray> preview = ImageMarkup::preview(picture, 1536);
    if (!preview)
        return ToolOutput::refused("The picture at " + place + " couldn't be read.", "Not readable");
    const QString pixels = QString("%1×%2").arg(picture.width()).arg(picture.height());
    return {.text = "“" + screen + "” on this " MACHINE ", " + (isDark ? "dark" : "light") + ": " + pixels +
            " pixels, shown here and saved at " + place +
            ". It's the sample as it starts: check the layout, that nothing is cut off or overlaps, and that the text reads. What happens "
            "when it's used isn't shown. (The window is drawn without being put on screen, so shadows are missing. That isn't the app's "
            "doing.)",
        .summary = screen + " · " + pixels,
        .pictures = {{place, Attachment::Kind::Image, "image/jpeg", *preview}}};
}
