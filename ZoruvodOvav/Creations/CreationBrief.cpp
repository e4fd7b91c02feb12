#include "Creations/CreationBrief.h"

#include "Formats/PathPattern.h"

static const QString howToChange =
    "When the user asks for a change to work a finished stage made, make that change and only that: in the files it touches, as the "
    "blueprint lays them out, without redoing or tidying what they didn't mention. Then call revise_creation with a few words on what "
    "changed: the harness puts the finished files together again, runs the finished stages' checks, saves the change in the creation's "
    "history, and tells you which files changed. Pass that on to the user. Use open_creation with reopen only when what a stage decided "
    "is itself to be done over (a new direction, a different outline): that has the user approve it again.";

static QString stagesLine(const Creation &creation, const Blueprint &blueprint)
{
    const std::optional<qsizetype> current = creation.currentStage(blueprint);
    QStringList stages;
    for (qsizetype at = 0; at < blueprint.stages.size(); ++at) {
        const QString &name = blueprint.stages[at].name;
        stages.append(QString::number(at + 1) + ". " + name +
            (creation.finished.contains(name) ? " (finished)"
                    : at == current           ? " (now)"
                                              : ""));
    }
    return "Stages: " + stages.join(" · ");
}

static QString whenFinished(const Blueprint &blueprint)
{
    QString text = "## Finished\n\nEvery stage is finished. The files stay the user's to change. " + howToChange;
    if (!blueprint.serve.isEmpty())
        text += " To show it in a browser, start its preview with start_service and give the user the address.";
    if (!blueprint.run.isEmpty())
        text += " To run it, use start_service and give the user the address.";
    return text;
}

static QString howToFinish(const Blueprint::Stage &stage)
{
    QStringList conditions;
    if (!stage.build.isEmpty())
        conditions.append("the harness first runs: " + stage.build.join("; "));
    for (const QString &path : stage.produces)
        conditions.append(path + " is there");
    for (const StageCheck &check : stage.checks)
        conditions.append(StageChecks::summary(check));
    return "## Finishing this stage\n\nDo only this stage's work. When it's done, call finish_stage: the harness checks that " +
        conditions.join("; ") + (stage.needsApproval ? "; then the user is asked to approve it" : "") +
        (stage.then.isEmpty() ? "" : "; and then it runs: " + stage.then.join("; ")) +
        ". If something is missing it says what, and you fix that and call it again. The next stage's instructions come once this one is "
        "finished.";
}

QString Creations::brief(const Creation &creation, const Blueprint &blueprint, bool withGuidance, const QStringList &sources)
{
    QStringList parts{
        "# " + creation.title + " (" + creation.handle + "), made with the " + blueprint.name + " blueprint",
        "Its folder is " + PathPattern::abbreviated(creation.folder) +
            ". Read and write its files there without asking (give paths in full), and keep to the file names the stages give. Leave "
            "creation.json alone: the harness keeps it.",
        stagesLine(creation, blueprint),
    };
    if (withGuidance && !blueprint.guidance.isEmpty())
        parts.append("## About this blueprint\n\n" + blueprint.guidance);
    if (!sources.isEmpty())
        parts.append("## What it draws on\n\nThese were settled before this creation, and it's made from them. Read what each says to read "
                     "before you decide anything it covers, keep to it at every stage, and don't change their files from here. Where the "
                     "blueprint or a stage says to choose something one of these has chosen already (colors, fonts, a tone, a fact), take "
                     "theirs.\n\n" +
            sources.join('\n'));
    const std::optional<qsizetype> current = creation.currentStage(blueprint);
    if (!current) {
        parts.append(whenFinished(blueprint));
        return parts.join("\n\n");
    }
    const Blueprint::Stage &stage = blueprint.stages[*current];
    parts.append(QString("## Stage %1 of %2: ").arg(*current + 1).arg(blueprint.stages.size()) + stage.name);
    if (!stage.description.isEmpty())
        parts.append(stage.description);
    parts.append(stage.instructions);
    if (*current > 0)
        parts.append("## Changing what's finished\n\n" + howToChange);
    parts.append(howToFinish(stage));
    return parts.join("\n\n");
}
