#include "Creations/Kinds/DeepDive/DiveOthers.h"

#include "Creations/FinishStage.h"
#include "Formats/Occasion.h"
#include "Platform/Trouble.h"

// Who is at work, told from "ada/gpt-6": an agent, and perhaps the routine whose run it is. Nothing for people and for what the harness
// keeps of their work.
static QString workerIn(const QString &author, const QString &occasion)
{
    return author.contains('/') ? author.section('/', 0, 0) + ' ' + occasion : QString();
}

// Tells of each snapshot, the newest first, who made it and which files it changed.
static void look(
    const QString &range, const QString &folder, const std::function<void(const QString &worker, const QStringList &files)> &take)
{
    QString log;
    troubleWith([&] {
        log = Git::run({"-c", "core.quotePath=false", "log", "--no-renames", "--name-only",
                           "--format=%x01%an%x02%(trailers:key=Occasion,valueonly,separator=%x20)", range, "--"},
            folder);
    });
    for (const QString &snapshot : log.split('\x01', Qt::SkipEmptyParts)) {
        const QStringList lines = snapshot.split('\n', Qt::SkipEmptyParts);
        take(workerIn(lines[0].section('\x02', 0, 0), lines[0].section('\x02', 1)), lines.mid(1));
    }
}

DiveOthers::DiveOthers(const KnowledgeBundle &bundle, const DeepDive::Inventory &before, const Creation &creation)
{
    if (Git::isRepository(creation.folder))
        look("HEAD", creation.folder, [&](const QString &worker, const QStringList &) { divers_.insert(worker); });
    if (const QString *worker = Creations::worker.get())
        divers_.insert(workerIn(*worker, Git::occasion.get() ? *Git::occasion.get() : QString()));
    divers_.remove("");
    if (divers_.isEmpty() || before.snapshot.isEmpty())
        return;
    for (const QString &name : Git::changedFiles(bundle.folder))
        lastWorkers_[name.toLower()] = "";
    look(before.snapshot + "..HEAD", bundle.folder, [&](const QString &worker, const QStringList &files) {
        for (const QString &file : files)
            if (const QString name = file.toLower(); !lastWorkers_.contains(name))
                lastWorkers_[name] = worker;
    });
    // Nobody knows who changed what no snapshot holds.
    QStringList names;
    for (const QString &id : before.documents.keys())
        names.append(id + ".md");
    for (const QString &name : Git::ignored(names, bundle.folder))
        lastWorkers_[name.toLower()] = "";
}

bool DiveOthers::changed(const QString &name) const
{
    const auto worker = lastWorkers_.constFind(name.toLower());
    return worker != lastWorkers_.cend() && !divers_.contains(*worker);
}

bool DiveOthers::added(const KnowledgeAsset &asset) const
{
    const auto isBy = [handle = workerIn(asset.addedBy, "")](
                          const QString &diver) { return !handle.isEmpty() && diver.startsWith(handle); };
    return changed(asset.name) || (!divers_.isEmpty() && std::ranges::none_of(divers_, isBy));
}
