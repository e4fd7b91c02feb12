#include "WebTools/ViewPageTool.h"

#include "Creations/Services.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Shared/ImageTools.h"
#include "Web/PagePicture.h"

#include <QFileInfo>

using namespace std::chrono_literals;

const ToolDefinition &ViewPageTool::definition() const
{
    static const ToolDefinition definition{.name = "view_page",
        .description = "Look at a page of a service running on this " MACHINE
                       " (one you started with start_service), as a browser draws it: you're shown a picture of the whole page, and told "
                       "its title, the status it answered with, and any errors its scripts logged. Use it to check each page you build, "
                       "and again after changing it. To try the page as a person would, give `script`: JavaScript run in the page before "
                       "the picture is taken (fill in a field, submit a form, click a button, then check what changed); it can use await, "
                       "and what it returns comes back to you. Each call loads the page afresh (what it kept in the browser's storage is "
                       "still there), and a script ends if it sends the page to another address, so try one thing per call. The picture "
                       "shows where things end up, not motion: animations and transitions are drawn finished. `width` 390 shows the page "
                       "as a phone does, `appearance` in light or dark, `region` a part larger; `save` keeps the picture as a file. It "
                       "only reaches services running here: for the web, use web_fetch.",
        .inputSchema = R"json({"type": "object", "properties": {
"url": {"type": "string", "description": "The page's address, e.g. http://localhost:8520/ or http://localhost:8520/lists/3"},
"width": {"type": "integer", "description": "The browser's width in pixels: 1280 if left out; 390 for a phone"},
"appearance": {"type": "string", "enum": ["light", "dark"], "description": "For a page that follows the system's light and dark appearance: which to show. Light if left out"},
"save": {"type": "string", "description": "A file to save the picture to as a JPEG, when the user wants a screenshot: a path in this session's folder (where a relative path starts) or, in full, in a creation's folder"},
"script": {"type": "string", "description": "JavaScript to run in the page first: the body of an async function. E.g. document.querySelector('#title').value = 'Buy milk'; document.querySelector('form').requestSubmit(); await new Promise(r => setTimeout(r, 400)); return document.querySelectorAll('li').length;"},
"region": {"type": "object", "description": "A part of the page to show larger, in fractions of it (0 to 1): x and y of its top left corner, then width and height", "properties": {"x": {"type": "number"}, "y": {"type": "number"}, "width": {"type": "number"}, "height": {"type": "number"}}, "required": ["x", "y", "width", "height"]}
}, "required": ["url"]})json",
        .strict = false};
    return definition;
}

QString ViewPageTool::summary(const ToolInput &input) const
{
    return JsonObject::text(input.fields(), "url").value_or("") +
        (JsonObject::text(input.fields(), "script").value_or("").isEmpty() ? "" : " · with a script");
}

// Where the picture is kept; nothing when nobody asked for that. Always a JPEG.
static std::optional<QString> target(const ToolInput &input, const ToolContext &context)
{
    const QString save = input.text("save");
    if (save.isEmpty())
        return {};
    const QString path = PathPattern::resolved(save, context.folder);
    const QFileInfo file(path);
    if (QStringList{"jpg", "jpeg"}.contains(file.suffix().toLower()))
        return path;
    return (file.suffix().isEmpty() ? path : path.chopped(file.suffix().size() + 1)) + ".jpg";
}

static bool isOutside(const std::optional<QString> &target, const ToolContext &context)
{
    return target && !ImageTools::isInFolders(*target, context);
}

std::optional<PermissionRequest> ViewPageTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const std::optional<QString> file = target(input.checked(), context);
    if (!file || isOutside(file, context))
        return {};
    FileTool::leaveBundlesAlone(*file);
    return FileTool::request("Edit", *file, QFileInfo::exists(*file) ? "Replace everything in this file?" : "Create this file?");
}

static std::optional<Service> serviceAt(const QUrl &url, const QList<Service> &services)
{
    if (url.scheme() != "http" || url.port() < 0 || (url.host() != "localhost" && url.host() != "127.0.0.1"))
        return {};
    for (const Service &service : services)
        if (QUrl(service.address).port() == url.port())
            return service;
    return {};
}

static ToolOutput notAService(const QList<Service> &services)
{
    QStringList running;
    for (const Service &service : services)
        running.append(service.name + " at " + service.address);
    return ToolOutput::refused("view_page shows pages of services running here. " +
            (running.isEmpty() ? "None is running: start one with start_service." : "Running: " + running.join(", ") + '.') +
            " For a page on the web, use web_fetch.",
        "Not a service here");
}

ToolOutput ViewPageTool::run(const ToolInput &input, const ToolContext &context) const
{
    context.holdTo(permissionRequest(input, context));
    const Json &fields = input.checked().fields();
    const QString address = input.text("url");
    const QUrl url(address);
    const QList<Service> services = Services::within(context.permissions->fence());
    if (!serviceAt(url, services))
        return notAService(services);

    std::optional<QRectF> region;
    if (const auto asked = fields.find("region"); asked != fields.end() && asked->is_object()) {
        region = ImageTools::region(*asked);
        if (!region)
            return ToolOutput::refused(
                "A region is x, y, width and height as fractions of the page, from its top left corner, all within 0 to 1.",
                "Not a region");
    }
    const std::optional<QString> file = target(input, context);
    if (isOutside(file, context))
        return ToolOutput::refused("A page's picture is saved in this session's folder (" + PathPattern::abbreviated(context.folder) +
                ") or its creations': give a path inside one.",
            "Not saved there");

    const qint64 width = std::clamp<qint64>(JsonObject::integer(fields, "width").value_or(1280), 1, 10'000);
    PagePicture::Result page;
    try {
        PagePicture picture(int(width), url, true);
        if (JsonObject::text(fields, "appearance") == "dark")
            picture.webView.setDark();
        page = picture.take(url, JsonObject::text(fields, "script").value_or(""), region, 30s);
    } catch (const Failure &failure) {
        return ToolOutput::refused(
            address + " couldn't be loaded: " + failure.message() + " Check that the service is still running (read_service).",
            "Not loaded");
    }

    const QString status = page.status == 0 ? QString() : QString::number(page.status);
    QStringList lines{address + " answered " + (status.isEmpty() ? status : status + ", ") +
        QString("titled “%1”: %2×%3 pixels, shown here").arg(page.title).arg(page.width).arg(page.height) +
        (region ? " (the part asked for, larger)." : ".")};
    if (page.scriptProblem)
        lines.append("The script failed: " + *page.scriptProblem);
    if (page.returned)
        lines.append("The script returned: " + *page.returned);
    lines.append(page.errors.isEmpty() ? "The page logged no errors." : "Errors the page logged:\n- " + page.errors.join("\n- "));
    if (file) {
        FileTool::write(page.picture, *file, context);
        lines.append("The picture is saved at " + PathPattern::abbreviated(*file) + '.');
    }

    QStringList summary{status, QString("%1×%2").arg(page.width).arg(page.height),
        page.errors.isEmpty() ? QString() : Text::counted(page.errors.size(), "error"), page.scriptProblem ? "script failed" : ""};
    summary.removeAll("");
    return {.text = lines.join('\n'),
        .summary = summary.join(" · "),
        .succeeded = !page.scriptProblem && page.status < 400,
        .pictures = {{address, Attachment::Kind::Image, "image/jpeg", page.picture}}};
}
