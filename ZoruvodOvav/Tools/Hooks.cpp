#include "Tools/Hooks.h"

#include "Permissions/RulePattern.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Programs/Shell.h"
#include "Tools/Tools.h"

#include <QRegularExpression>

using Kind = HookEvent::Kind;

static constexpr std::chrono::seconds timeLimit{30};
static constexpr qint64 outputLimit = 10000;

// The system starts no program whose environment holds a longer text, name and "=" included.
static constexpr qsizetype longestVariable = 131071;

QMap<QString, QString> HookEvent::environment() const
{
    QMap<QString, QString> variables{{"HARNESS_EVENT", nameOf(kind)}};
    for (const auto &[key, value] : values.asKeyValueRange()) {
        const QString name = "HARNESS_" + key.toUpper();
        QByteArray bytes = QString(value).remove(QChar(0)).toUtf8();
        qsizetype length = std::min(bytes.size(), longestVariable - name.toUtf8().size() - 1);
        while (length < bytes.size() && (bytes[length] & 0xC0) == 0x80) // in the middle of a letter
            --length;
        variables[name] = QString::fromUtf8(bytes.left(length));
    }
    return variables;
}

QString Hook::summary() const
{
    QStringList when{event};
    if (workspace)
        when += "workspace " + *workspace;
    if (project)
        when += "project " + *project;
    if (agent)
        when += *agent;
    if (tool)
        when += *tool;
    QString what;
    if (const auto *run = std::get_if<Run>(&action))
        what = "run " + run->command;
    else if (const auto *skill = std::get_if<LoadSkill>(&action))
        what = "skill " + skill->name;
    else
        what = "wake @" + std::get<Wake>(action).handle;
    return when.join(", ") + " → " + what;
}

QString Hooks::file()
{
    return Workspaces::current().folder + "/hooks.json";
}

// Nothing when the file can't be read.
static std::optional<QByteArray> contentsOf(const QString &file)
{
    try {
        return Files::read(file);
    } catch (const Failure &) {
        return {};
    }
}

// What the file holds, when that is an object with a list of hooks.
static std::optional<Json> objectIn(const QByteArray &contents)
{
    std::optional<Json> object = JsonText::read(contents);
    const Json *hooks = object ? JsonObject::member(*object, "hooks") : nullptr;
    if (!hooks || !hooks->is_array() || !std::ranges::all_of(*hooks, [](const Json &entry) { return entry.is_object(); }))
        return {};
    return object;
}

HookCatalog Hooks::load(const QString &file)
{
    const std::optional<QByteArray> contents = contentsOf(file);
    if (!contents)
        return {};
    const std::optional<Json> object = objectIn(*contents);
    if (!object)
        return {.hooks = {}, .problems = {PathPattern::abbreviated(file) + " isn't valid: it needs {\"hooks\": [ … ]}."}};
    HookCatalog catalog;
    qint64 number = 0;
    for (const Json &entry : object->at("hooks")) {
        ++number;
        try {
            catalog.hooks.append(read(entry));
            catalog.hooks.last().number = number;
        } catch (const Failure &failure) {
            catalog.problems.append("Hook " + QString::number(number) + ": " + failure.message());
        }
    }
    return catalog;
}

static bool isOfTool(Kind kind)
{
    return kind == Kind::ToolBefore || kind == Kind::Approval || kind == Kind::ToolAfter;
}

static bool takesSkills(Kind kind)
{
    return kind == Kind::SessionStart || kind == Kind::Prompt || kind == Kind::SessionCompact;
}

static std::optional<QString> lowerText(const Json &entry, const char *name)
{
    const std::optional<QString> text = JsonObject::text(entry, name);
    return text ? std::optional(text->toLower()) : std::nullopt;
}

// A hook that names no tool would never fire, and what it guards would be open.
static QString toolIn(const QString &written)
{
    static const QRegularExpression form(QRegularExpression::anchoredPattern("([^()]*)(\\((.*)\\))?"));
    static const QStringList others{"Program", "Server"}; // that permission is asked for, beside the tools' own names
    const QRegularExpressionMatch match = form.match(written);
    const QString name = match.captured(1), argument = match.captured(3);
    if (!others.contains(name) && std::ranges::none_of(Tools::all(), [&](const auto &tool) { return tool->label() == name; }))
        throw Failure("\"tool\" needs a tool's name as its steps show it, alone or with what it covers in brackets: Terminal(rm *). “" +
            written + "” names none.");
    return name == "Terminal" && argument.endsWith(":*") ? "Terminal(" + argument.chopped(2) + " *)" : written; // as in skills
}

Hook Hooks::read(const Json &entry)
{
    const std::optional<Kind> kind = valueNamed<Kind>(JsonObject::text(entry, "on").value_or(""));
    if (!kind) {
        QStringList kinds;
        for (const Kind each : allValues<Kind>())
            kinds += nameOf(each);
        throw Failure("\"on\" needs an event: " + kinds.join(", ") + ".");
    }
    const std::optional<QString> agent = JsonObject::text(entry, "agent");
    if (agent && agent != "plain" && !(agent->startsWith('@') && Agents::isValid(agent->mid(1))))
        throw Failure("\"agent\" needs a handle (@ada), or plain for plain sessions.");
    std::optional<QString> tool = JsonObject::text(entry, "tool");
    if (tool && !isOfTool(*kind))
        throw Failure("\"tool\" is only for tool.before, approval and tool.after.");
    if (tool)
        tool = toolIn(*tool);

    QList<decltype(Hook::action)> actions;
    if (const auto command = JsonObject::text(entry, "run"))
        actions += Hook::Run{*command};
    if (const auto skill = JsonObject::text(entry, "skill"))
        actions += Hook::LoadSkill{*skill};
    if (const auto handle = JsonObject::text(entry, "wake"))
        actions += Hook::Wake{QString(*handle).remove(QRegularExpression("^@+")), JsonObject::text(entry, "message").value_or("")};
    if (actions.size() != 1)
        throw Failure("needs exactly one action: \"run\", \"skill\", or \"wake\" (with \"message\").");
    if (const auto *wake = std::get_if<Hook::Wake>(&actions[0]); wake && wake->message.isEmpty())
        throw Failure("\"wake\" needs a \"message\" for the agent, e.g. \"Rex answered: {reply}\".");
    if (std::holds_alternative<Hook::LoadSkill>(actions[0]) && !takesSkills(*kind))
        throw Failure("\"skill\" is only for session.start, prompt and session.compact, when the session can take it up.");

    return {.event = nameOf(*kind),
        .agent = agent,
        .tool = tool,
        .action = actions[0],
        .project = lowerText(entry, "project"),
        .workspace = lowerText(entry, "workspace"),
        .off = JsonObject::boolean(entry, "off").value_or(false)};
}

static QList<Hook> matching(const HookEvent &event, const ToolContext &context, const std::optional<HookCall> &call)
{
    const QString who = context.agent.isDefault() ? "plain" : '@' + context.agent.handle;
    const auto fits = [&](const std::optional<QString> &wanted, const char *value) {
        return !wanted || (event.values.contains(value) && event.values[value] == *wanted);
    };
    QList<Hook> found;
    for (const Hook &hook : context.hooks)
        if (hook.event == nameOf(event.kind) && !hook.off && (!hook.agent || *hook.agent == who) && fits(hook.project, "project") &&
            fits(hook.workspace, "workspace") && (!hook.tool || (call && Hooks::matches(*hook.tool, *call))))
            found.append(hook);
    return found;
}

// What the pattern asks of a call: "*" for "Terminal", "git *" for "Terminal(git *)". Nothing for another tool's.
static std::optional<QString> argumentOf(const QString &tool, const QString &name)
{
    if (tool == name)
        return "*";
    if (tool.startsWith(name + '(') && tool.endsWith(')'))
        return tool.mid(name.size() + 1).chopped(1);
    return {};
}

bool Hooks::matches(const QString &tool, const HookCall &call)
{
    std::optional<QString> argument = argumentOf(tool, call.label);
    if (!argument && call.request)
        argument = argumentOf(tool, call.request->tool);
    if (!argument || argument == "*")
        return argument.has_value();
    const QStringList texts = call.request ? Permissions::textsOf(*call.request) : QStringList{call.input};
    const RulePattern pattern(*argument);
    const PermissionRequest::Matching matching = call.request ? call.request->matching : PermissionRequest::Matching::Name;
    return std::ranges::any_of(texts, [&](const QString &text) { return pattern.matches(text, matching); });
}

namespace {

struct Result {
    QString line;
    bool succeeded = false;
    QString output{};
    std::optional<QString> stop{};
};

}

static Result run(const QString &command, const HookEvent &event, const ToolContext &context)
{
    static const QRegularExpression lineEnd("(?<!\\r)\\n");
    ShellResult ended;
    try {
        ended = Shell::run(command, context.folder, timeLimit, outputLimit, event.environment());
    } catch (const Failure &failure) {
        return {.line = failure.message()};
    }
    const QString output = ended.output.trimmed(), first = output.section(lineEnd, 0, 0);
    const QString detail = first.isEmpty() ? "" : ": " + first;
    if (ended.timedOut)
        return {.line = "Stopped after " + QString::number(timeLimit.count()) + "s"};
    if (!ended.exitCode)
        return {.line = "Exit by a signal" + detail};
    if (ended.exitCode == 2 && event.kind == Kind::ToolBefore)
        return {.line = "Stopped the call" + detail, .succeeded = true, .stop = output.isEmpty() ? "A hook stopped it." : output};
    if (ended.exitCode != 0)
        return {.line = "Exit " + QString::number(*ended.exitCode) + detail};
    return {.line = first.isEmpty() ? "Done" : first, .succeeded = true};
}

// Each place is filled once: what was filled in isn't read again.
static QString filled(const QString &message, const QMap<QString, QString> &values)
{
    static const QRegularExpression place("\\{([^{}]*)\\}");
    QString text;
    qsizetype at = 0;
    for (auto found = place.globalMatch(message); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        text += message.mid(at, match.capturedStart() - at) + values.value(match.captured(1), match.captured());
        at = match.capturedEnd();
    }
    return text + message.mid(at);
}

static Result wake(const Hook::Wake &wake, const HookEvent &event, const ToolContext &context)
{
    if (!context.conversations)
        return {.line = "Waking agents isn't available here."};
    try {
        const QString reply =
            context.conversations->ask(wake.handle, filled(wake.message, event.values), "a hook on " + nameOf(event.kind), context);
        return {.line = "Replied: " + reply.simplified(), .succeeded = true, .output = reply};
    } catch (const Failure &failure) {
        return {.line = failure.message()};
    } catch (const Cancelled &) {
        return {.line = "Stopped"};
    }
}

Hooks::Outcome Hooks::fire(
    HookEvent::Kind kind, const QMap<QString, QString> &values, const ToolContext &context, const std::optional<HookCall> &call)
{
    const HookEvent event = context.event(kind, values);
    Outcome outcome;
    for (const Hook &hook : matching(event, context, call)) {
        if (WorkContext::current().stop.stop_requested())
            break;
        if (const auto *skill = std::get_if<Hook::LoadSkill>(&hook.action)) {
            outcome.skills.append(skill->name);
            continue;
        }
        const QString title = nameOf(event.kind) + " · " + hook.summary().section(" → ", -1);
        context.report({AgentEvent::ToolCall{"Hook", title}});
        const auto *command = std::get_if<Hook::Run>(&hook.action);
        const Result result = command ? run(command->command, event, context) : wake(std::get<Hook::Wake>(hook.action), event, context);
        context.report({AgentEvent::ToolResult{"Hook", title, result.line, result.succeeded, result.output}});
        if (result.stop)
            outcome.stop = result.stop;
    }
    return outcome;
}

static void change(qint64 number, const QString &file, const std::function<void(Json &hooks, Json::iterator hook)> &edit)
{
    std::optional<Json> object = objectIn(contentsOf(file).value_or(""));
    if (!object)
        throw Failure("There's no hooks file to change, or it isn't valid.");
    Json &hooks = object->at("hooks");
    if (number < 1 || number > qint64(hooks.size()))
        throw Failure("There's no hook " + QString::number(number) + ".");
    edit(hooks, hooks.begin() + (number - 1));
    Files::write(file, JsonText::pretty(*object));
}

void Hooks::remove(qint64 number, const QString &file)
{
    change(number, file, [](Json &hooks, Json::iterator hook) { hooks.erase(hook); });
}

void Hooks::turn(qint64 number, bool off, const QString &file)
{
    change(number, file, [&](Json &, Json::iterator hook) {
        if (off)
            (*hook)["off"] = true;
        else
            hook->erase("off");
    });
}
