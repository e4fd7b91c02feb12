#include "Creations/FinishStage.h"

#include "Creations/BuiltFiles.h"
#include "Creations/Kinds/AllKinds.h"
#include "Creations/StagePrograms.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Trouble.h"
#include "Platform/Wait.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

using ExtensionKit::Extension;
using Stage = Blueprint::Stage;

const Bound<QString> Creations::worker;

namespace {

// One creation's stages at work in its folder. What goes wrong is given as text: nothing when all is well.
class StageWork {
public:
    StageWork(const Creation &creation, const StageQuestions &questions) : creation_(creation), questions_(questions) { }

    QStringList problems(const Stage &stage);
    std::optional<QString> followUp(const Stage &stage);
    // Looks at what the steps after the stage install: the user is asked about that together with the stage, and once.
    std::optional<QString> readInstalled(const Stage &stage);
    bool approve(const Stage &stage) const;

    ReplacedFiles replaced;

private:
    struct Failed {
        QString line, why;
    };
    std::optional<Failed> takeSteps(const QStringList &lines, const Stage &stage);
    void keepWorkByHand(const QStringList &files, const QTemporaryDir &old);
    void putBeside(const QString &name, const QTemporaryDir &old);
    std::optional<QString> run(const QString &line);
    std::optional<QString> install(const StageStep &step, ExtensionKit::Kind kind);
    std::optional<QString> missing(const QString &path) const;
    QString preview(const Stage &stage) const;

    const Creation creation_;
    const QString folder_ = creation_.folder;
    const StageQuestions &questions_;
    QMap<QString, Extension> agreed_; // with the approval of the stage, by the line that installs it
};

std::optional<QString> StageWork::run(const QString &line)
{
    throwIfCancelled();
    const StageStep step = StageSteps::read(line);
    if (step.kind.isEmpty())
        return StageChecks::run(line, folder_);
    if (const auto extension = AllKinds::step(step.kind)->installs)
        return install(step, *extension);
    try {
        StageSteps::take(step, creation_);
        return {};
    } catch (const Failure &failure) {
        return failure.message();
    }
}

std::optional<QString> StageWork::install(const StageStep &step, ExtensionKit::Kind kind)
{
    try {
        const auto agreed = agreed_.constFind(step.line);
        const Extension extension = agreed != agreed_.cend() ? *agreed : ExtensionKit::read(kind, step.words[0], folder_);
        if (extension.changes.isEmpty())
            return {};
        if (agreed == agreed_.cend() && !questions_.install(extension))
            return "the user didn't allow it.";
        ExtensionKit::install(extension);
        return {};
    } catch (const Failure &failure) {
        return failure.message();
    }
}

std::optional<QString> StageWork::missing(const QString &path) const
{
    const QFileInfo there(folder_ + '/' + path);
    if (!there.exists())
        return path + " isn't there yet.";
    if (!StageChecks::staysInside(there.filePath(), folder_))
        return path + " is a link that leads out of the creation's folder: put the file itself there.";
    if (there.isDir())
        return QDir(there.filePath()).isEmpty(QDir::AllEntries | QDir::NoDotAndDotDot) ? std::optional(path + " has nothing in it yet.")
                                                                                       : std::nullopt;
    return there.size() == 0 ? std::optional(path + " is empty.") : std::nullopt;
}

// Behind a sentence: the line that failed, and why, where that is known.
static QString reason(const QString &line, const QString &why)
{
    return " (" + line + ')' + (why.isEmpty() ? "." : ": " + why);
}

static QString failedAfter(const Stage &stage, const QString &line, const QString &why)
{
    return "The " + stage.name + " stage passed its checks, but this step failed" + reason(line, why);
}

// What the steps may make: the stage's own files, and those that their lines name for it. What else they name is an agent's own work, even
// when a step puts something into it, unless an earlier line has made it.
static QStringList madeBy(const QStringList &lines, const Stage &stage)
{
    QStringList made, sources;
    QString commands; // any of them may write what it names
    for (const QString &line : lines) {
        const StageStep step = StageSteps::read(line);
        if (step.kind.isEmpty()) {
            commands += line + '\n';
            continue;
        }
        const AllKinds::Step *kind = AllKinds::step(step.kind);
        const qsizetype last = kind->makes.value_or(kind->paths - 1);
        for (const QString &source : step.words.mid(0, last))
            (made.contains(source) || commands.contains(source) ? made : sources).append(source);
        made.append(step.words.value(last));
    }
    QStringList paths = stage.produces + made;
    paths.removeIf([&](const QString &path) { return path.isEmpty() || sources.contains(path); });
    paths.removeDuplicates();
    return paths;
}

std::optional<StageWork::Failed> StageWork::takeSteps(const QStringList &lines, const Stage &stage)
{
    if (lines.isEmpty())
        return {};
    const QStringList paths = madeBy(lines, stage);
    const BuiltFiles::Contents before = BuiltFiles::contents(paths, creation_);
    const QStringList byHand = BuiltFiles::changedByHand(before, creation_);
    const QTemporaryDir old;
    keepWorkByHand(byHand, old);
    const auto noted = qScopeGuard([&] { // also when it is stopped half-way
        const BuiltFiles::Contents now = BuiltFiles::contents(paths, creation_);
        BuiltFiles::note(before, now, creation_);
        for (const QString &name : byHand)
            if (now.value(name) != before[name] && !replaced.names.contains(name)) {
                replaced.names.append(name);
                putBeside(name, old);
            }
    });
    for (const QString &line : lines)
        if (const std::optional<QString> why = run(line))
            return Failed{line, *why};
    return {};
}

// What isn't text gets a copy, too, and so does everything when no save point can be made.
void StageWork::keepWorkByHand(const QStringList &files, const QTemporaryDir &old)
{
    if (files.isEmpty())
        return;
    const bool isSaved = troubleWith([&] { Git::commitOnly(files, "Changed by hand", "user", folder_); }).isEmpty();
    if (isSaved)
        replaced.savePoint = Git::history(folder_, 1).value(0).id;
    for (const QString &name : files)
        if ((!isSaved || !Files::textIfReadable(folder_ + '/' + name)) && QDir().mkpath(QFileInfo(old.filePath(name)).path()))
            QFile::copy(folder_ + '/' + name, old.filePath(name));
}

// Not into a folder of what was made: the next steps may take all that lies there.
void StageWork::putBeside(const QString &name, const QTemporaryDir &old)
{
    const QFileInfo file(name);
    const QString ending = file.suffix(),
                  copy = Files::freeName(folder_, file.completeBaseName() + " (changed by hand)" + (ending.isEmpty() ? "" : '.' + ending));
    if (QFile::copy(old.filePath(name), folder_ + '/' + copy))
        replaced.copies[name] = copy;
}

QStringList StageWork::problems(const Stage &stage)
{
    if (const std::optional<Failed> failed = takeSteps(stage.build, stage))
        return {"Putting " + stage.name + " stage's output together failed" + reason(failed->line, failed->why)};
    QStringList problems;
    for (const QString &path : stage.produces)
        if (const std::optional<QString> problem = missing(path))
            problems.append(*problem);
    for (const StageCheck &check : stage.checks) {
        throwIfCancelled();
        try {
            problems += StageChecks::found(check, creation_);
        } catch (const Failure &failure) {
            problems.append(failure.message());
        }
    }
    throwIfCancelled();
    return problems;
}

std::optional<QString> StageWork::followUp(const Stage &stage)
{
    const std::optional<Failed> failed = takeSteps(stage.then, stage);
    return failed ? std::optional(failedAfter(stage, failed->line, failed->why)) : std::nullopt;
}

QString StageWork::preview(const Stage &stage) const
{
    for (const QString &path : stage.produces) {
        const QString place = folder_ + '/' + path, file = StageChecks::textFiles(place, folder_).value(0);
        if (const QString text = Files::textIfReadable(file).value_or(""); !text.isEmpty())
            return StageChecks::name(file, folder_) + "\n\n" + text;
    }
    QStringList made;
    for (const QString &path : stage.produces) {
        QStringList names = QDir(folder_ + '/' + path).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
        names.sort();
        for (const QString &name : names)
            made.append(path + '/' + name);
        if (names.isEmpty())
            made.append(path);
    }
    constexpr qsizetype most = 12;
    const QString others = made.size() > most ? "\n… and " + QString::number(made.size() - most) + " more" : "";
    return "Open these in " + PathPattern::abbreviated(folder_) + " to look at them:\n\n" + made.mid(0, most).join('\n') + others;
}

std::optional<QString> StageWork::readInstalled(const Stage &stage)
{
    for (const QString &line : stage.then) {
        const StageStep step = StageSteps::read(line);
        const AllKinds::Step *kind = AllKinds::step(step.kind);
        try {
            if (kind && kind->installs)
                agreed_[line] = ExtensionKit::read(*kind->installs, step.words[0], folder_);
        } catch (const Failure &failure) {
            return failedAfter(stage, line, failure.message());
        }
    }
    return {};
}

bool StageWork::approve(const Stage &stage) const
{
    QStringList installed;
    for (const Extension &extension : agreed_)
        installed.append(extension.changes);
    installed.removeAll("");
    return questions_.approve(stage, installed.isEmpty() ? preview(stage) : installed.join("\n\n"), !installed.isEmpty());
}

}

QStringList StageChecks::found(const StageCheck &check, const Creation &creation)
{
    if (const AllKinds::Check work = AllKinds::check(check.kind))
        return work(check, creation);
    throw Failure(
        "This version of the harness can't do the check “" + check.kind + "”, so this stage can't be finished here: tell the user.");
}

// All that the user is asked about, and what it is made from.
static BuiltFiles::Contents workUpTo(qsizetype stage, const Creation &creation, const Blueprint &blueprint)
{
    QStringList paths;
    for (const Stage &each : blueprint.stages.first(stage + 1))
        paths += each.produces;
    return BuiltFiles::contents(paths, creation);
}

StageResult Creations::finishStage(const Creation &creation, const Blueprint &blueprint, const StageQuestions &questions)
{
    constexpr int mostRounds = 3;
    const std::optional<qsizetype> current = creation.currentStage(blueprint);
    if (!current)
        return {creation};
    const Stage &stage = blueprint.stages[*current];
    StageWork work(creation, questions);
    const auto result = [&](const auto &outcome) { return StageResult{outcome, work.replaced}; };
    for (int round = 1;; ++round) {
        if (const QStringList problems = work.problems(stage); !problems.isEmpty())
            return result(StageResult::NotReady{problems});
        if (!stage.needsApproval)
            break;
        if (const std::optional<QString> problem = work.readInstalled(stage))
            return result(StageResult::NotReady{{*problem}});
        const BuiltFiles::Contents shown = workUpTo(*current, creation, blueprint);
        if (!work.approve(stage))
            return result(StageResult::NotApproved());
        if (workUpTo(*current, creation, blueprint) == shown)
            break;
        if (round == mostRounds)
            return result(StageResult::NotReady{{"Its files were changed each time while the user was asked. Finish the changes first."}});
    }
    if (const std::optional<QString> problem = work.followUp(stage))
        return result(StageResult::NotReady{{*problem}});
    return result(change(creation, [&](Creation &now) {
        now.finished[stage.name] = QDateTime::fromSecsSinceEpoch(QDateTime::currentSecsSinceEpoch(), Qt::UTC);
        now.opinions.remove(stage.name);
    }));
}

Creations::Rebuilt Creations::rebuild(const Creation &creation, const Blueprint &blueprint, const StageQuestions &questions)
{
    StageWork work(creation, questions);
    QStringList all;
    for (const Stage &stage : blueprint.stages) {
        if (!creation.finished.contains(stage.name))
            continue;
        QStringList problems = work.problems(stage);
        if (problems.isEmpty())
            if (const std::optional<QString> problem = work.followUp(stage))
                problems.append(*problem);
        all += problems;
    }
    all.removeDuplicates(); // several stages may make the same check
    return {all, work.replaced};
}

Creation Creations::goBack(const QString &stage, const Creation &creation, const Blueprint &blueprint)
{
    if (!creation.currentStage(blueprint))
        for (const Stage &each : blueprint.stages)
            for (const QString &line : each.build)
                if (const std::optional<QString> file = StageSteps::renew(StageSteps::read(line), creation))
                    BuiltFiles::note({}, BuiltFiles::contents({*file}, creation), creation);
    return reopen(stage, creation, blueprint);
}

QStringList Creations::changedFiles(const Creation &creation)
{
    QStringList files = Git::changedFiles(creation.folder);
    files.removeAll("creation.json");
    files.removeIf([](const QString &file) { return file.section('/', -1).startsWith(".~lock."); }); // an office program has it open
    return files;
}
