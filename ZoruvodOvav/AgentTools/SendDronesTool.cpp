#include "AgentTools/SendDronesTool.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Sessions/Drones.h"

static constexpr qsizetype mostTasks = 10;

const ToolDefinition &SendDronesTool::definition() const
{
    static const ToolDefinition definition{.name = "send_drones",
        .description = "Send drones: short-lived helpers that each do one task, all at the same time, and report back. Use it for several "
                       "independent lookups, such as reading 6 pages or searching for 4 things: they take about as long as one, and the "
                       "pages stay out of this conversation. Each drone can search the web, read web pages and read files, nothing else, "
                       "and knows only its task: make each one complete and specific (what to find, where, and what to report). At most 10 "
                       "tasks. The user may need to approve reading web pages, once for the batch, and may say no.",
        .inputSchema = R"json({"type": "object", "properties": {
"tasks": {"type": "array", "items": {"type": "string"}, "description": "One task per drone, each complete on its own"}
}, "required": ["tasks"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

static QStringList tasksIn(const ToolInput &input)
{
    return JsonObject::texts(input.fields(), "tasks").value_or(QStringList());
}

QString SendDronesTool::summary(const ToolInput &input) const
{
    return Text::counted(tasksIn(input).size(), "task");
}

static QStringList tasksToSend(const ToolInput &input)
{
    QStringList tasks = tasksIn(input);
    tasks.removeIf([](const QString &task) { return task.trimmed().isEmpty(); });
    return tasks;
}

static bool canBeSent(const QStringList &tasks)
{
    return !tasks.isEmpty() && tasks.size() <= mostTasks;
}

// Drones ask nobody before they read a page, so the user is asked for all of them together. Only a rule for every site covers that.
std::optional<PermissionRequest> SendDronesTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const QStringList tasks = tasksToSend(input);
    const bool readPages = !(context.outsideContent->outside() && context.outsideContent->privately()); // or it could leave with them
    if (!canBeSent(tasks) || !readPages)
        return {};
    const QString question = "Let " + Text::counted(tasks.size(), "drone") + " read web pages on any site?";
    return PermissionRequest{.tool = "WebFetch",
        .subject = tasks.join('\n'),
        .actions = {{{"*"}}},
        .question = question,
        .matching = PermissionRequest::Matching::Domain,
        .plain = question};
}

ToolOutput SendDronesTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QStringList tasks = tasksToSend(input);
    if (!canBeSent(tasks))
        return ToolOutput::refused(QString("Send between 1 and %1 tasks; split a longer list into several sends.").arg(mostTasks),
            QString("%1 tasks: too many or none").arg(tasks.size()));

    const QList<Drones::Report> reports = Drones::send(tasks, context);
    QStringList blocks;
    for (qsizetype at = 0; at < reports.size(); ++at)
        blocks.append("## Drone " + QString::number(at + 1) + "\n\nTask: " + tasks[at] + "\n\n" + reports[at].text);
    const qsizetype succeeded = std::ranges::count(reports, true, &Drones::Report::succeeded);
    return {
        .text = blocks.join("\n\n"), .summary = QString("%1 of %2 reported").arg(succeeded).arg(tasks.size()), .succeeded = succeeded > 0};
}
