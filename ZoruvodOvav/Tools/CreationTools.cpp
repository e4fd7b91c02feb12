#include "Tools/CreationTools.h"

#include "Platform/Text.h"
#include "Platform/Wording.h"
#include "Tools/TaskTools.h"

#include <algorithm>

QMap<QString, QString> CreationTools::fields(const QString &input)
{
    QMap<QString, QString> fields;
    const Json object = TaskTools::object(input);
    for (const auto &[name, value] : object.items())
        if (value.is_string())
            fields[QString::fromStdString(name)] = Text::trimmedOfSpaces(value.get<QString>());
    return fields;
}

QStringList CreationTools::list(const QString &input, const char *name)
{
    QStringList texts = JsonObject::texts(TaskTools::object(input), name).value_or(QStringList());
    for (QString &text : texts)
        text = Text::trimmedOfSpaces(text);
    texts.removeAll("");
    return texts;
}

static std::optional<Creation> called(const QString &name, const QList<Creation> &creations)
{
    const auto found = std::ranges::find_if(creations, [handle = name.toLower(), &name](const Creation &creation) {
        return creation.handle == handle || creation.title.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == creations.end() ? std::nullopt : std::optional(*found);
}

static QStringList handlesOf(const QList<Creation> &creations)
{
    QStringList handles;
    for (const Creation &creation : creations)
        handles.append(creation.handle);
    return handles;
}

std::variant<CreationTools::Found, ToolOutput> CreationTools::find(const QString &name, const ToolContext &context)
{
    const QList<Creation> creations = Creations::discover(Creations::folder(context.project));
    const std::optional<Creation> creation = called(name, creations);
    if (!creation)
        return ToolOutput::refused("There's no creation called " + name + ". " +
                (creations.isEmpty() ? "There are none here yet; start one with start_creation."
                                     : "The creations here: " + handlesOf(creations).join(", ") + '.'),
            "No such creation");
    const std::optional<Blueprint> blueprint = Blueprints::named(creation->blueprint);
    if (!blueprint)
        return ToolOutput::refused(
            creation->title + " was made with the " + creation->blueprint + " blueprint, which the harness no longer has.",
            "Its blueprint is missing");
    return Found{*creation, *blueprint};
}

QMap<QString, QString> CreationTools::event(const Creation &creation, const QString &stage)
{
    return {{"creation", creation.handle}, {"title", creation.title}, {"blueprint", creation.blueprint}, {"stage", stage}};
}

QString CreationTools::author(const ToolContext &context)
{
    return (context.agent.isDefault() ? "harness" : context.agent.handle) + '/' + (context.model ? context.model->id : "model");
}

static PermissionRequest requestToRun(const QString &tool, const QString &handle, const QString &whatItIs)
{
    const QString subject = "run " + handle;
    return {.tool = tool,
        .subject = subject,
        .actions = QList<PermissionRequest::Action>{{subject}},
        .question = "Build and run " + handle + "? It's " + whatItIs};
}

PermissionRequest CreationTools::appRequest(const QString &handle)
{
    return requestToRun(
        "App", handle, "an app written in this session. Its code runs on this " MACHINE " and in simulators, with no window shown.");
}

PermissionRequest CreationTools::programRequest(const QString &handle)
{
    return requestToRun("Program", handle,
        "a program written in this session, and runs on this " MACHINE " as you: it can read your files and use the network.");
}

PermissionRequest CreationTools::serviceRequest(const QString &handle)
{
    return requestToRun("Service", handle, "a program written in this session; only this " MACHINE " can reach it.");
}
