#include "AgentTools/StageRequests.h"

#include "Creations/StageStep.h"
#include "Tools/Shared/CreationTools.h"
#include "Tools/UserQuestion.h"

// The command lines of a stage.
static QStringList commandsOf(const Blueprint::Stage &stage)
{
    QStringList commands;
    for (const QString &line : stage.build + stage.then)
        if (StageSteps::read(line).kind.isEmpty())
            commands.append(line);
    for (const StageCheck &check : stage.checks)
        if (!check.command.isEmpty())
            commands.append(check.command);
    return commands;
}

static bool putsTogether(const Blueprint::Stage &stage)
{
    return !stage.build.isEmpty() || !stage.then.isEmpty() || std::ranges::any_of(stage.checks, StageChecks::runsSomething);
}

std::optional<PermissionRequest> StageRequests::toRun(
    const Creation &creation, const Blueprint &blueprint, const QList<Blueprint::Stage> &stages, bool always, const ToolContext &context)
{
    QStringList commands;
    if (blueprint.source != Blueprint::Source::Builtin)
        for (const Blueprint::Stage &stage : stages)
            commands += commandsOf(stage);
    commands.removeDuplicates();
    const bool startsSomething = !blueprint.run.isEmpty() || blueprint.makesApps() || blueprint.makesPrograms();
    if (commands.isEmpty() && !(startsSomething && (always || std::ranges::any_of(stages, putsTogether))))
        return {};
    PermissionRequest request = blueprint.makesApps()      ? CreationTools::appRequest(creation.handle, context)
        : blueprint.makesPrograms() || !commands.isEmpty() ? CreationTools::programRequest(creation.handle, context)
                                                           : CreationTools::serviceRequest(creation.handle, context);
    if (!commands.isEmpty())
        request.preview = "The " + blueprint.name + " blueprint runs:\n\n" + commands.join('\n');
    return request;
}

bool StageRequests::allowInstalling(
    const ExtensionKit::Extension &extension, const QString &tool, const QString &input, const ToolContext &context)
{
    const QString subject = nameOf(extension.kind) + ' ' + extension.name;
    const UserQuestion question{.request = {.tool = "Creation",
                                    .subject = subject,
                                    .question = "Install the " + subject + '?',
                                    .preview = extension.changes,
                                    .userOnly = true},
        .tool = tool,
        .input = input};
    return !question.ask(context).isNo();
}
