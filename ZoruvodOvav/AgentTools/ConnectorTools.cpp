#include "AgentTools/ConnectorTools.h"

#include "Connectors/ConnectorWords.h"
#include "Connectors/Connectors.h"
#include "Connectors/MCP/MCP.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

namespace {

struct Call {
    explicit Call(const ToolInput &input) :
        connector(JsonObject::text(input.fields(), "connector").value_or("").toLower()),
        tool(JsonObject::text(input.fields(), "tool").value_or("")), arguments(JsonObject::object(input.fields(), "input"))
    {
    }

    const QString connector;
    const QString tool;
    const Json &arguments; // an object, of the input's
};

}

const ToolDefinition &UseConnectorTool::definition() const
{
    static const ToolDefinition definition{.name = "use_connector",
        .description =
            "See a connector's tools: what each does and its input. Connectors reach the user's apps and services (listed in your "
            "instructions under \"Connectors\"). Use it before calling a connector's tools with call_connector, once per connector "
            "in a conversation.",
        .inputSchema = R"json({"type": "object", "properties": {
"name": {"type": "string", "description": "The connector's name, e.g. calendar"}
}, "required": ["name"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

QString UseConnectorTool::summary(const ToolInput &input) const
{
    return input.text("name").toLower();
}

static QString described(const Connector &connector)
{
    QStringList parts{"# " + connector.title + " (" + connector.name + ')'};
    if (!connector.instructions.isEmpty())
        parts.append(connector.instructions);
    parts.append("Call these with call_connector, connector \"" + connector.name + "\":");
    for (const ConnectorTool &tool : connector.tools)
        parts += {"## " + tool.name, tool.description, "Input: " + tool.inputSchema};
    return parts.join("\n\n");
}

std::optional<PermissionRequest> UseConnectorTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const std::optional<Connector> connector = Connectors::named(summary(input), context);
    return connector && !connector->call ? MCP::startRequest(connector->name) : std::nullopt;
}

// Others wrote what a server says of itself, and why it doesn't start.
static ToolOutput describedServer(const QString &name, const ToolContext &context)
{
    try {
        const Connector connector = MCP::running(name, context.judged)->connector().value();
        return {.text = MCPServer::forModel(described(connector)),
            .summary = Text::counted(connector.tools.size(), "tool"),
            .outsideContent = true};
    } catch (const Failure &failure) {
        ToolOutput output = ToolOutput::refused(failure.message(), "Not running");
        output.outsideContent = true;
        return output;
    }
}

ToolOutput UseConnectorTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString name = summary(input);
    if (const std::optional<Connector> connector = Connectors::named(name, context))
        return connector->kind == Connector::Kind::MCP
            ? describedServer(name, context)
            : ToolOutput{.text = described(*connector), .summary = Text::counted(connector->tools.size(), "tool")};
    if (const std::optional<QString> fault = MCP::fault(name))
        return ToolOutput::refused(*fault, "Can't be used");
    QStringList names;
    for (const Connector &connector : context.connectors)
        names.append(connector.name);
    return ToolOutput::refused(
        "There's no connector named " + name + " here." + (names.isEmpty() ? "" : " The connectors are: " + names.join(", ") + '.'),
        "No such connector");
}

const ToolDefinition &CallConnectorTool::definition() const
{
    static const ToolDefinition definition{.name = "call_connector",
        .description =
            "Run one of a connector's tools, with the input it describes (see use_connector). The user may need to approve it, and "
            "may say no.",
        .inputSchema = R"json({"type": "object", "properties": {
"connector": {"type": "string", "description": "The connector's name, e.g. calendar"},
"tool": {"type": "string", "description": "The tool's name, e.g. list_events"},
"input": {"type": "object", "description": "The tool's input, as its schema describes"}
}, "required": ["connector", "tool", "input"]})json",
        .strict = false};
    return definition;
}

QString CallConnectorTool::summary(const ToolInput &input) const
{
    const Call call(input);
    return call.connector + " · " + call.tool;
}

// A long text comes last, or what a letter says would push out of sight whom it goes to.
static QString told(const Json &arguments)
{
    constexpr size_t most = 200; // bytes
    Json brief = Json::object(), lengthy = Json::object();
    for (const auto &[name, value] : arguments.items())
        (value.is_string() && value.get_ref<const Json::string_t &>().size() > most ? lengthy : brief)[name] = value;
    return QString::fromUtf8(brief.empty() || lengthy.empty()
            ? JsonText::pretty(arguments)
            : JsonText::pretty(brief).chopped(2) + ",\n" + JsonText::pretty(lengthy).mid(2));
}

static std::optional<PermissionRequest> requestOf(const Call &call, const std::optional<Connector> &connector)
{
    if (connector && !connector->call)
        return {}; // nothing can be called
    const QString subject = call.connector + ' ' + call.tool,
                  meant = connector ? ConnectorWords::meant(call.tool, *connector, call.arguments) : "";
    return PermissionRequest{.tool = "Connector",
        .subject = subject,
        .actions = QList<PermissionRequest::Action>{{.text = subject}},
        .question = "Use " + call.tool + " in " + (connector ? connector->title : call.connector) + '?',
        .preview = call.arguments.empty() ? std::nullopt : std::optional((meant.isEmpty() ? "" : meant + "\n\n") + told(call.arguments)),
        .wideRules = connector ? QStringList{"Connector(" + call.connector + " *)"} : QStringList(), // or the name could be a pattern
        .plain = connector ? ConnectorWords::question(call.tool, *connector, call.arguments).value_or("") : "",
        .onlyReads = connector && ConnectorWords::onlyReads(call.tool, *connector)};
}

std::optional<PermissionRequest> CallConnectorTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const Call call(input);
    return requestOf(call, Connectors::named(call.connector, context));
}

ToolOutput CallConnectorTool::run(const ToolInput &input, const ToolContext &context) const
{
    const Call call(input);
    const std::optional<Connector> connector = Connectors::named(call.connector, context);
    context.holdTo(requestOf(call, connector)); // another server may have the name by now
    if (!connector)
        return ToolOutput::refused("There's no connector named " + call.connector + " here.", "No such connector");
    if (!connector->call)
        return ToolOutput::refused(connector->title + " isn't running: use_connector starts it.", "Not running");
    if (!Connectors::tool(call.tool, *connector))
        return ToolOutput::refused(
            connector->title + " has no tool named " + call.tool + ". Use use_connector to see its tools.", "No such tool");
    if (connector->kind == Connector::Kind::MCP)
        context.outsideContent->mark(true, true); // what goes wrong from here on is told in words of the server's
    const ConnectorResult result = connector->call(call.tool, call.arguments);
    return {.text = result.text,
        .summary = result.summary.value_or(Text::counted(result.text.count('\n') + 1, "line")),
        .succeeded = !result.failed,
        .outsideContent = result.outsideContent,
        .privateContent = connector->kind == Connector::Kind::MCP || ConnectorWords::onlyReads(call.tool, *connector)};
}
