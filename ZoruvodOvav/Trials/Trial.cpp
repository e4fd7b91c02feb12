#include "Trials/Trial.h"

#include "Platform/Failure.h"
#include "Platform/ThisProgram.h"
#include "Providers/Providers.h"
#include "Records/RecordFile.h"
#include "Records/StageCheck.h"
#include "Tools/Tools.h"

#include <cmath>

TrialCatalog Trials::discover(const QStringList &folders)
{
    TrialCatalog catalog;
    for (const QString &folder : QStringList{ThisProgram::resource("scripts")} + folders) {
        for (const QString &path : RecordFile::folders(folder, "TRIAL.md")) {
            try {
                const Trial trial = read(path);
                if (std::ranges::find(catalog.trials, trial.name, &Trial::name) == catalog.trials.end())
                    catalog.trials.append(trial);
            } catch (const Failure &problem) {
                catalog.problems.append(problem.message());
            }
        }
    }
    return catalog;
}

static QStringList promptsIn(const QString &body)
{
    QStringList prompts;
    for (const QString &prompt : body.split("\n---\n"))
        prompts.append(prompt.trimmed());
    prompts.removeAll("");
    return prompts;
}

Trial Trials::read(const QString &folder)
{
    Trial trial{.name = QFileInfo(folder).fileName(), .folder = folder};
    const auto refuse = [&trial](const QString &reason) { return Failure("The " + trial.name + " trial: " + reason); };
    const std::optional<Frontmatter> record = RecordFile::read(folder + "/TRIAL.md");
    if (!record)
        throw refuse("TRIAL.md can't be read, or has no frontmatter (the --- block with its settings).");
    trial.prompts = promptsIn(record->body);
    if (trial.prompts.isEmpty())
        throw refuse("it needs a prompt, below its settings.");
    trial.costLimit = record->text("cost").toDouble();
    if (!(trial.costLimit > 0) || std::isinf(trial.costLimit))
        throw refuse("it needs “cost”: the most it may cost, in dollars (cost: 0.25).");
    for (const QString &line : RecordFile::lines(*record, "expect")) {
        const std::optional<Trial::Expectation> expected = expectation(line);
        if (!expected)
            throw refuse("“" + line +
                "” isn't something it can expect (creation, checks, file, contains, lacks, tool, no-tool, asked, reply, reply-lacks).");
        trial.expectations.append(*expected);
    }
    if (trial.expectations.isEmpty())
        throw refuse("it needs “expect”: what must be true afterwards.");
    trial.model = record->text("model");
    if (!trial.model.isEmpty() && !Providers::model(trial.model))
        throw refuse("there's no model called " + trial.model + '.');
    trial.description = record->text("description");
    trial.approve = RecordFile::lines(*record, "approve");
    if (const auto value = record->fields.find("approve"); value != record->fields.end() && std::holds_alternative<QString>(*value))
        trial.approve = record->text("approve").split(' ', Qt::SkipEmptyParts);
    trial.allow = RecordFile::lines(*record, "allow");
    trial.deny = RecordFile::lines(*record, "deny");
    return trial;
}

// What vendors look up by themselves has no tool here.
static bool isTool(const QString &name)
{
    return name.compare("WebSearch", Qt::CaseInsensitive) == 0 || Tools::tool(name.toLower());
}

std::optional<Trial::Expectation> Trials::expectation(const QString &line)
{
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    const qsizetype count = words.size();
    if (count < 2)
        return {};
    const QString &kind = words[0], &first = words[1], rest = words.mid(2).join(' '), all = words.mid(1).join(' ');
    const bool isInside = StageChecks::isInside(first.startsWith(workPrefix) ? first.mid(workPrefix.size()) : first);
    if (kind == "creation" && count <= 3)
        return Trial::Creation{first, count == 3 ? std::optional(words[2]) : std::nullopt};
    if (kind == "checks" && count == 2)
        return Trial::Checks{first};
    if (kind == "file" && count == 2 && isInside)
        return Trial::File{first};
    if (kind == "contains" && count > 2 && isInside)
        return Trial::Contains{first, rest};
    if (kind == "lacks" && count > 2 && isInside)
        return Trial::Lacks{first, rest};
    if (kind == "tool")
        return Trial::Tool{first, rest};
    if (kind == "no-tool" && count == 2 && isTool(first)) // a slip in the name would pass for ever
        return Trial::NoTool{first};
    if (kind == "asked" && count == 2)
        return Trial::Asked{first};
    if (kind == "reply")
        return Trial::Reply{all};
    if (kind == "reply-lacks")
        return Trial::ReplyLacks{all};
    return {};
}
