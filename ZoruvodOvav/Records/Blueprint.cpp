#include "Records/Blueprint.h"

#include "Platform/ThisProgram.h"
#include "Records/Agent.h"
#include "Records/RecordFile.h"
#include "Records/Workspace.h"

#include <QDir>
#include <algorithm>

static bool hasCheck(const Blueprint &blueprint, const QStringList &kinds)
{
    return std::ranges::any_of(blueprint.stages, [&](const Blueprint::Stage &stage) {
        return std::ranges::any_of(stage.checks, [&](const StageCheck &check) { return kinds.contains(check.kind); });
    });
}

bool Blueprint::makesApps() const
{
    return hasCheck(*this, {"shown"});
}

bool Blueprint::makesPrograms() const
{
    return hasCheck(*this, {"serves", "packaged"});
}

// Its failures have no full stop.
static Blueprint::Stage stageOf(const QString &name, const QString &file)
{
    const std::optional<Frontmatter> record = RecordFile::read(file);
    if (!record)
        throw Failure("its file can't be read, or has no frontmatter");
    Blueprint::Stage stage{.name = name, .description = record->text("description"), .instructions = record->body};
    stage.produces = std::holds_alternative<QString>(record->fields.value("produces"))
        ? record->text("produces").split(' ', Qt::SkipEmptyParts)
        : RecordFile::lines(*record, "produces");
    for (const QString &path : stage.produces)
        StageChecks::inside(path);
    if (stage.produces.isEmpty())
        throw Failure("it needs “produces”: the files it leaves");
    if (stage.instructions.isEmpty())
        throw Failure("it needs instructions, below its settings");
    for (const QString &line : RecordFile::lines(*record, "checks"))
        stage.checks.append(StageChecks::parse(line));
    stage.build = RecordFile::lines(*record, "build");
    stage.then = RecordFile::lines(*record, "then");
    stage.needsApproval = QStringList{"true", "yes"}.contains(record->text("approve").toLower());
    return stage;
}

static QList<Blueprint::Stage> stagesOf(const QString &folder)
{
    struct File {
        int number;
        QString stage;
        QString path;
    };
    QList<File> files;
    for (const QString &name : QDir(folder).entryList({"*.md"}, QDir::Files | QDir::CaseSensitive, QDir::Name)) {
        const qsizetype hyphen = name.indexOf('-');
        bool isNumbered = false;
        const int number = name.left(hyphen).toInt(&isNumbered);
        if (hyphen > 0 && isNumbered)
            files.append({number, name.mid(hyphen + 1).chopped(3), folder + '/' + name});
    }
    std::ranges::stable_sort(files, {}, &File::number);
    if (files.isEmpty())
        throw Failure("it needs at least one stage: a file like stages/1-draft.md.");

    QList<Blueprint::Stage> stages;
    for (const File &file : files) {
        try {
            stages.append(stageOf(file.stage, file.path));
        } catch (const Failure &problem) {
            throw Failure("stage " + file.stage + ": " + problem.message() + '.');
        }
    }
    QSet<QString> names;
    for (const Blueprint::Stage &stage : stages) {
        if (names.contains(stage.name))
            throw Failure("two stages are called " + stage.name + '.');
        names.insert(stage.name);
    }
    return stages;
}

static Blueprint blueprintOf(const QString &folder, Blueprint::Source source)
{
    const QString name = folder.section('/', -1);
    if (!Agents::isValid(name))
        throw Failure("its folder's name needs lowercase letters, numbers and single hyphens.");
    const std::optional<Frontmatter> record = RecordFile::read(folder + "/BLUEPRINT.md");
    if (!record)
        throw Failure("BLUEPRINT.md can't be read, or has no frontmatter (the --- block with its settings).");
    const QString description = record->text("description"), serve = record->text("serve");
    if (description.isEmpty())
        throw Failure("it needs a description, so the model knows when to use it.");
    return {.name = name,
        .description = description,
        .source = source,
        .folder = folder,
        .guidance = record->body,
        .stages = stagesOf(folder + "/stages"),
        .open = record->text("open"),
        .serve = StageChecks::isInside(serve) ? serve : QString(),
        .run = record->text("run"),
        .offers = record->text("offers")};
}

Blueprint Blueprints::read(const QString &folder, Blueprint::Source source)
{
    try {
        return blueprintOf(folder, source);
    } catch (const Failure &problem) {
        throw Failure("The " + folder.section('/', -1) + " blueprint: " + problem.message());
    }
}

Blueprints::Folders Blueprints::folders()
{
    return {{Blueprint::Source::User, Workspaces::current().extensions() + "/blueprints"},
        {Blueprint::Source::Builtin, ThisProgram::resource("library")}};
}

BlueprintCatalog Blueprints::discover(const Folders &folders)
{
    BlueprintCatalog catalog;
    catalog.blueprints = RecordFile::all(folders, "BLUEPRINT.md", read, catalog.problems);
    return catalog;
}

// Without reading the others: a blueprint has the name of its folder.
std::optional<Blueprint> Blueprints::named(const QString &name)
{
    const QString handle = name.toLower();
    if (!Agents::isValid(handle))
        return {};
    for (const auto &[source, place] : folders()) {
        try {
            if (const QString folder = place + '/' + handle; QFileInfo::exists(folder + "/BLUEPRINT.md"))
                return read(folder, source);
        } catch (const Failure &) {
            // One that can't be used hides no other.
        }
    }
    return {};
}
