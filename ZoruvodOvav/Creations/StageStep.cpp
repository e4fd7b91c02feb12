#include "Creations/StageStep.h"

#include "Creations/Kinds/AllKinds.h"
#include "Platform/Failure.h"

#include <algorithm>

static bool areInside(const QStringList &paths)
{
    return std::ranges::all_of(paths, StageChecks::isInside);
}

StageStep StageSteps::read(const QString &line)
{
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    const AllKinds::Step *step = AllKinds::step(words.value(0));
    if (!step || (!step->makesFile && (words.size() != step->paths + 1 || !areInside(words.mid(1)))))
        return {.line = line};
    return {.kind = words[0], .line = line, .words = words.mid(1)};
}

static void checkPaths(const StageStep &step, const AllKinds::Step *kind, const Creation &creation)
{
    const QStringList paths = step.words.mid(0, kind->paths);
    if (paths.size() < kind->paths || !areInside(paths))
        throw Failure("“" + step.line.simplified() + "” needs its files, as paths inside the creation.");
    for (const QString &path : paths) // it would read a stranger's file, or write over it
        if (!StageChecks::staysInside(creation.folder + '/' + path, creation.folder))
            throw Failure(path + " leads out of the creation's folder by a link: put the file itself there.");
}

void StageSteps::take(const StageStep &step, const Creation &creation)
{
    const AllKinds::Step *kind = AllKinds::step(step.kind);
    if (!kind || !kind->work)
        throw Failure("this version of the harness can't do that, so the stage can't be finished here: tell the user.");
    checkPaths(step, kind, creation);
    kind->work(step, creation);
}

std::optional<QString> StageSteps::renew(const StageStep &step, const Creation &creation)
{
    const AllKinds::Step *kind = AllKinds::step(step.kind);
    if (!kind || !kind->renew)
        return {};
    checkPaths(step, kind, creation);
    kind->renew(step, creation);
    return step.words[kind->makes.value_or(kind->paths - 1)];
}
