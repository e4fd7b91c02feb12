#include "AgentTools/FinishStageTool.h"

#include "AgentTools/StageOpinion.h"
#include "AgentTools/StageRequests.h"
#include "AgentTools/StageResults.h"
#include "Creations/CreationBrief.h"
#include "Creations/FinishStage.h"
#include "Creations/SecondOpinion.h"
#include "Formats/PathPattern.h"
#include "Platform/Text.h"
#include "Tools/Shared/CreationTools.h"
#include "Tools/UserQuestion.h"

const ToolDefinition &FinishStageTool::definition() const
{
    static const ToolDefinition definition{.name = "finish_stage",
        .description = "Finish the current stage of a creation, once its work is done. The harness checks what the stage must produce and, "
                       "for some stages, asks the user to approve it (after another model's second opinion, which you may be given first, "
                       "to act on). If something is missing it says what: fix that and call this again. When the stage is finished, it "
                       "returns the next stage's instructions. Only this finishes a stage; don't go on to the next without it.",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. corner-cafe-site"}
}, "required": ["creation"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

static std::optional<PermissionRequest> requestFor(const CreationTools::Found &found, const ToolContext &context)
{
    const std::optional<qsizetype> current = found.creation.currentStage(found.blueprint);
    return current ? StageRequests::toRun(found.creation, found.blueprint, {found.blueprint.stages[*current]}, false, context)
                   : std::nullopt;
}

std::optional<PermissionRequest> FinishStageTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const auto result = CreationTools::find(summary(input), context);
    const auto *found = std::get_if<CreationTools::Found>(&result);
    return found ? requestFor(*found, context) : std::nullopt;
}

QString FinishStageTool::summary(const ToolInput &input) const
{
    return input.text("creation");
}

namespace {

// Asks for a stage: first another model, whose notes the agent may act on once, then the user.
class StageApproval {
public:
    StageApproval(const CreationTools::Found &found, const ToolContext &context) : found_(found), context_(context) { }

    bool operator()(const Blueprint::Stage &stage, const QString &preview, bool installs);

    std::optional<StageOpinion> heldBack; // what the agent is to look at before the user is asked

private:
    static QString paragraph(const StageOpinion &opinion, bool isLater);

    const CreationTools::Found &found_;
    const ToolContext &context_;
};

QString StageApproval::paragraph(const StageOpinion &opinion, bool isLater)
{
    if (!opinion.reviewer)
        return Text::following("No second opinion: ", opinion.whyNot);
    const QString who = "Second opinion (" + opinion.reviewer->name + ')' + (isLater ? ", after the changes made for it" : "");
    return who + (opinion.notes.isEmpty() ? ": nothing to flag." : ", still open:\n  • " + opinion.notes.join("\n  • "));
}

bool StageApproval::operator()(const Blueprint::Stage &stage, const QString &preview, bool installs)
{
    const Creation &creation = found_.creation;
    const bool isLater = creation.opinions.contains(stage.name);
    const StageOpinion opinion = StageOpinion::on(stage, creation, found_.blueprint, context_);
    if (!opinion.notes.isEmpty() && !isLater) {
        heldBack = opinion;
        try {
            Creations::change(creation, [&](Creation &now) { now.opinions[stage.name] = opinion.notes; });
        } catch (const Failure &) {
            // The agent gets its chance again.
        }
        return false;
    }
    QString said = paragraph(opinion, isLater);
    if (const QStringList unseen = installs && opinion.reviewer ? SecondOpinion::leftOut(stage, creation) : QStringList();
        !unseen.isEmpty())
        said += "\nIt was given without having seen all of " + unseen.join(", ") + '.'; // which is about to run as the user
    QStringList parts{said, preview};
    parts.removeAll("");
    const UserQuestion question{
        .request = {.tool = "Creation",
            .subject = creation.title + " · the " + stage.name + " stage, in " + PathPattern::abbreviated(creation.folder),
            .question = "Approve the " + stage.name + " stage?",
            .preview = parts.join("\n\n"),
            .userOnly = installs},
        .tool = "Stage",
        .input = creation.handle + " · " + stage.name};
    return !question.ask(context_).isNo();
}

}

static ToolOutput notReady(const QString &stage, const QStringList &problems)
{
    return ToolOutput::refused("The " + stage + " stage isn't finished yet:\n- " + problems.join("\n- ") +
            (problems.size() == 1 ? "\n\nFix this" : "\n\nFix these") + ", then call finish_stage again.",
        "Not finished: " + QString::number(problems.size()) + " to fix");
}

static ToolOutput notApproved(const QString &stage, const std::optional<StageOpinion> &heldBack)
{
    if (!heldBack)
        return ToolOutput::refused("The user hasn't approved the " + stage +
                " stage. Ask what they'd like changed (unless they've said), make the changes, and call finish_stage again.",
            "Not approved yet");
    return {.text = "Before the user is asked to approve the " + stage + " stage, " + heldBack->reviewer->name +
            " gave a second opinion on it:\n\n- " + heldBack->notes.join("\n- ") +
            "\n\nYou have one chance to act on this. Fix what you agree is wrong, in the stage's files, and leave what you don't agree "
            "with: the user will be shown what the reviewer still finds. Don't ask the user about it. Then call finish_stage again.",
        .summary = "Second opinion: " + Text::counted(heldBack->notes.size(), "note") + " to look at"}; // nothing went wrong
}

static ToolOutput finished(const QString &stage, const Creation &creation, const Blueprint &blueprint, const ToolContext &context)
{
    Creations::savePoint("Finish the " + stage + " stage", creation, CreationTools::author(context));
    Hooks::fire(HookEvent::Kind::CreationStage, CreationTools::event(creation, stage), context);
    const std::optional<qsizetype> next = creation.currentStage(blueprint);
    if (!next)
        Hooks::fire(HookEvent::Kind::CreationFinish, CreationTools::event(creation, stage), context);
    return {.text = "The " + stage + " stage is finished." + StageResults::whatWasNotTried(creation, blueprint) +
            StageResults::whereItRuns(creation) + "\n\n" +
            Creations::brief(creation, blueprint, false, CreationTools::sources(creation, context)),
        .summary = "Finished " + stage + " · " + (next ? "next: " + blueprint.stages[*next].name : "the creation is finished")};
}

ToolOutput FinishStageTool::run(const ToolInput &input, const ToolContext &context) const
{
    const auto named = CreationTools::find(summary(input), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&named))
        return *refusal;
    const auto &found = std::get<CreationTools::Found>(named);
    context.holdTo(requestFor(found, context));
    const std::optional<qsizetype> current = found.creation.currentStage(found.blueprint);
    if (!current)
        return {.text = "Every stage of " + found.creation.title + " is finished already.", .summary = "Already finished"};

    const QString stage = found.blueprint.stages[*current].name;
    StageApproval approval(found, context);
    const StageQuestions questions{.approve = std::ref(approval), .install = [&](const ExtensionKit::Extension &extension) {
                                       return StageRequests::allowInstalling(extension, label(), summary(input), context);
                                   }};
    const StageResult result = Creations::worker.with(
        CreationTools::author(context), [&] { return Creations::finishStage(found.creation, found.blueprint, questions); });
    const auto *notYet = std::get_if<StageResult::NotReady>(&result.outcome);
    const auto *creation = std::get_if<Creation>(&result.outcome);
    ToolOutput output = notYet ? notReady(stage, notYet->problems)
        : creation             ? finished(stage, *creation, found.blueprint, context)
                               : notApproved(stage, approval.heldBack);
    output.text += StageResults::aboutReplaced(result.replaced, found.creation);
    return output;
}
