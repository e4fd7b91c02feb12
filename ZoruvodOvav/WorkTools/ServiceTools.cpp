#include "WorkTools/ServiceTools.h"

#include "Creations/Services.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Tools/Shared/CreationTools.h"

namespace {

struct Start {
    QString creation;
    bool onNetwork = false;
};

}

static Start startIn(const ToolInput &input)
{
    return {input.text("creation"), JsonObject::boolean(input.fields(), "on_network").value_or(false)};
}

static QString nameIn(const ToolInput &input)
{
    return input.text("name").toLower();
}

static PermissionRequest request(const QString &subject, const QString &question)
{
    return {.tool = "Service", .subject = subject, .actions = QList<PermissionRequest::Action>{{subject}}, .question = question};
}

static QList<Service> called(const QString &name, QList<Service> services)
{
    services.removeIf([&](const Service &service) { return service.name.toLower() != name; });
    return services;
}

// "Running: a, b.", or what to say when nothing is.
static QString running(const QList<Service> &services, const QString &otherwise)
{
    QStringList names;
    for (const Service &service : services)
        if (const std::optional<Program::State> state = Services::output(service); !state || !state->ended)
            names.append(service.name);
    return names.isEmpty() ? otherwise : "Running: " + names.join(", ") + '.';
}

const ToolDefinition &StartServiceTool::definition() const
{
    static const ToolDefinition definition{.name = "start_service",
        .description = "Start a creation's service, and get its address. For a creation of static pages (a website), that's a preview: a "
                       "small web server for its files, which show a changed file on reload, so start it once. For a creation that is a "
                       "program (a web application), it builds and runs the program, and returns once it answers; call it again after "
                       "changing the program's code, to run the new code. If it doesn't build or start, you get what it wrote (the "
                       "compiler's errors, say). Give the user the address to open in a browser, and read what a program writes with "
                       "read_service. With on_network, other devices on the user's network can reach "
                       "a preview too (the user is asked first). It runs until the harness quits or it's stopped.",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. corner-cafe-site"},
"on_network": {"type": "boolean", "description": "Whether other devices on the user's network can reach it; false for this )json" MACHINE
                       R"json( only"}
}, "required": ["creation", "on_network"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

static PermissionRequest requestFor(
    const Start &start, const std::variant<CreationTools::Found, ToolOutput> &found, const ToolContext &context)
{
    const auto *made = std::get_if<CreationTools::Found>(&found);
    if (made && !made->blueprint.run.isEmpty())
        return CreationTools::serviceRequest(made->creation.handle, context);
    const QString name = CreationTools::ruleName(made ? made->creation.handle : start.creation.toLower(), context);
    return start.onNetwork
        ? request("start " + name + " on the network", "Start a preview of " + name + " that other devices on your network can reach?")
        : request("start " + name, "Start a preview of " + name + '?');
}

std::optional<PermissionRequest> StartServiceTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const Start start = startIn(input);
    return requestFor(start, CreationTools::find(start.creation, context), context);
}

QString StartServiceTool::summary(const ToolInput &input) const
{
    const auto [name, onNetwork] = startIn(input);
    return "start · " + name + (onNetwork ? " on the network" : "");
}

static ToolOutput startProgram(const Creation &creation, const Blueprint &blueprint)
{
    try {
        const Service service = Services::program(creation, blueprint);
        return {.text = creation.title + " is running at " + service.address +
                " (this " MACHINE " only), from its code as it is now. Read what it writes (each request, and any error) with "
                "read_service. After changing its code, call start_service again. It's called " +
                service.name + '.',
            .summary = service.address};
    } catch (const Failure &failure) {
        return ToolOutput::refused(failure.message(), "Didn't start");
    }
}

ToolOutput StartServiceTool::run(const ToolInput &input, const ToolContext &context) const
{
    const Start start = startIn(input);
    const auto found = CreationTools::find(start.creation, context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    context.holdTo(requestFor(start, found, context));
    const auto &[creation, blueprint] = std::get<CreationTools::Found>(found);
    if (!blueprint.run.isEmpty())
        return startProgram(creation, blueprint);
    const Service service = Services::preview(creation, blueprint, start.onNetwork);
    return {.text = "The preview of " + creation.title + " is running at " + service.address + " (this " MACHINE +
            (service.onNetwork ? " and other devices on its network" : " only") +
            "). Give the user that address to open in a browser. It's called " + service.name +
            ": it runs until the harness quits, or you stop it with stop_service.",
        .summary = service.address};
}

const ToolDefinition &ReadServiceTool::definition() const
{
    static const ToolDefinition definition{.name = "read_service",
        .description = "Read what a running program has written (a web application started with start_service): its log of requests, what "
                       "it printed, and any error or crash, the latest last. Use it when a page or a request doesn't do what it should, "
                       "or after the program stops. A preview of static pages writes nothing.",
        .inputSchema = R"json({"type": "object", "properties": {
"name": {"type": "string", "description": "The service's name: its creation's handle, e.g. to-do"}
}, "required": ["name"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString ReadServiceTool::summary(const ToolInput &input) const
{
    return "read · " + nameIn(input);
}

ToolOutput ReadServiceTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString name = nameIn(input);
    QList<Service> programs = Services::within(context.permissions->fence());
    programs.removeIf([](const Service &service) { return service.kind != Service::Kind::Program; });
    for (const Service &service : called(name, programs)) {
        const std::optional<Program::State> state = Services::output(service);
        if (!state)
            continue; // stopped a moment ago
        const QString written = state->output.trimmed();
        return {.text = name + (state->ended ? " is no longer running. " + *state->ended : " is running.") +
                (written.isEmpty() ? " It has written nothing." : " What it wrote (the end of it):\n\n" + Text::last(written, 8000)),
            .summary = state->ended ? "Stopped" : QString::number(written.split('\n', Qt::SkipEmptyParts).size()) + " lines"};
    }
    return ToolOutput::refused(
        "No program called " + name + " is running. " + running(programs, "Start one with start_service."), "Not running");
}

const ToolDefinition &StopServiceTool::definition() const
{
    static const ToolDefinition definition{.name = "stop_service",
        .description = "Stop a running service, such as a creation's preview, by its name (a preview's is its creation's handle). Use it "
                       "when the user asks, or when a preview you started is no longer needed.",
        .inputSchema = R"json({"type": "object", "properties": {
"name": {"type": "string", "description": "The service's name, e.g. corner-cafe-site"}
}, "required": ["name"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> StopServiceTool::permissionRequest(const ToolInput &input, const ToolContext &) const
{
    const QString name = nameIn(input);
    return request("stop " + name, "Stop the service " + name + '?');
}

QString StopServiceTool::summary(const ToolInput &input) const
{
    return "stop · " + nameIn(input);
}

ToolOutput StopServiceTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString name = nameIn(input);
    qsizetype stopped = 0;
    for (const Service &service : called(name, Services::within(context.permissions->fence())))
        stopped += Services::stop(service.name, service.folder);
    if (stopped > 0)
        return {.text = "Stopped " + name + '.', .summary = "Stopped"};
    return ToolOutput::refused(
        "Nothing called " + name + " is running. " + running(Services::within(context.permissions->fence()), "No services are running."),
        "Not running");
}
