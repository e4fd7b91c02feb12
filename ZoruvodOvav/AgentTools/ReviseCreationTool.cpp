#include "AgentTools/ReviseCreationTool.h"

#include "AgentTools/StageRequests.h"
#include "AgentTools/StageResults.h"
#include "Creations/FinishStage.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Tools/Shared/CreationTools.h"

const ToolDefinition &ReviseCreationTool::definition() const
{
    static const ToolDefinition definition{.name = "revise_creation",
        .description = "Call this after changing files of a creation that belong to a stage already finished (a change the user asked for: "
                       "a line reworded, a color, a row added). The harness puts the finished stages' output together again (the joined "
                       "manuscript, the PDF, the video), runs their checks, and saves the change as a point in the creation's history. It "
                       "returns the files that changed and anything a check now finds: fix that and call it again. It reopens no stage and "
                       "asks for no approval. For the stage being worked on now, use finish_stage.",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. corner-cafe-site"},
"summary": {"type": "string", "description": "What changed, in a few words, for its history: Larger title on slide 3"}
}, "required": ["creation", "summary"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

static QList<Blueprint::Stage> finishedStages(const CreationTools::Found &found)
{
    QList<Blueprint::Stage> stages = found.blueprint.stages;
    stages.removeIf([&](const Blueprint::Stage &stage) { return !found.creation.finished.contains(stage.name); });
    return stages;
}

static std::optional<PermissionRequest> requestFor(const CreationTools::Found &found, const ToolContext &context)
{
    return StageRequests::toRun(found.creation, found.blueprint, finishedStages(found), true, context);
}

std::optional<PermissionRequest> ReviseCreationTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const auto result = CreationTools::find(input.text("creation"), context);
    const auto *found = std::get_if<CreationTools::Found>(&result);
    return found ? requestFor(*found, context) : std::nullopt;
}

QString ReviseCreationTool::summary(const ToolInput &input) const
{
    return input.text("creation") + (JsonObject::text(input.fields(), "summary") ? " · " + input.text("summary") : "");
}

// Keeps the change, and says so: without a save point there is nothing to go back to.
static QString saved(const Creation &creation, const QStringList &changed, const QString &message, const QString &author)
{
    QString problem;
    try {
        Git::commit(message, author, creation.folder);
    } catch (const Failure &failure) {
        problem = failure.message();
    }
    if (changed.isEmpty() && problem.isEmpty())
        return "Nothing in " + creation.title + " has changed since its last saved point.";
    constexpr qsizetype most = 12;
    const QString files = changed.isEmpty() ? ""
                                            : " Changed: " + changed.mid(0, most).join(", ") +
            (changed.size() > most ? ", and " + QString::number(changed.size() - most) + " more." : ".");
    return (problem.isEmpty() ? "Saved in " + creation.title + "'s history."
                              : "The change is in the files of " + creation.title + ", but couldn't be saved in its history: " + problem) +
        files;
}

ToolOutput ReviseCreationTool::run(const ToolInput &input, const ToolContext &context) const
{
    const auto result = CreationTools::find(input.text("creation"), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&result))
        return *refusal;
    const auto &found = std::get<CreationTools::Found>(result);
    context.holdTo(requestFor(found, context));
    const Creation &creation = found.creation;
    if (finishedStages(found).isEmpty())
        return ToolOutput::refused("No stage of " + creation.title +
                " is finished yet, so there's nothing to revise: carry on with its current stage and call finish_stage.",
            "Nothing finished yet");

    const StageQuestions questions{.install = [&](const ExtensionKit::Extension &extension) {
        return StageRequests::allowInstalling(extension, label(), summary(input), context);
    }};
    const QString author = CreationTools::author(context);
    const auto [problems, replaced] =
        Creations::worker.with(author, [&] { return Creations::rebuild(creation, found.blueprint, questions); });
    const QStringList changed = Creations::changedFiles(creation);
    const QString words = Text::first(input.text("summary").replace('\n', ' '), 120);
    const QString text = saved(creation, changed, "Revise: " + (words.isEmpty() ? "changes" : words), author);
    const QString more = StageResults::whatWasNotTried(creation, found.blueprint) + StageResults::whereItRuns(creation) +
        StageResults::aboutReplaced(replaced, creation);
    if (!problems.isEmpty())
        return ToolOutput::refused(text + "\n\nIts finished stages no longer pass their checks:\n- " + problems.join("\n- ") +
                (problems.size() == 1 ? "\n\nFix this" : "\n\nFix these") + ", then call revise_creation again." + more,
            "Revised · " + QString::number(problems.size()) + " to fix");
    return {.text = text +
            " Its finished stages are put together again and pass their checks. Tell the user what changed, and in which files." + more,
        .summary = "Revised · " + Text::counted(changed.size(), "file") + " changed"};
}
