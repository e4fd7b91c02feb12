#include "Activity/RoutineDesk.h"

#include "Platform/Text.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

RoutineDesk::RoutineDesk(RoutineHost &host, QObject *parent) : QObject(parent), host_(host)
{
    for (const auto signal : {&RoutineHost::routinesChanged, &RoutineHost::problemsChanged, &RoutineHost::runningChanged,
             &RoutineHost::lastRunsChanged, &RoutineHost::handledChanged, &RoutineHost::backupNotesChanged, &RoutineHost::questionsChanged})
        connect(&host_, signal, this, &RoutineDesk::update);
    connect(this, &RoutineDesk::nowChanged, this, &RoutineDesk::update);
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::entered, this, [this] {
        set_trouble({});
        update();
    });
    update();
}

void RoutineDesk::update()
{
    QList<ShownRoutine> routines;
    QList<RoutineAsking> questions;
    for (const ListedRoutine &listed : RoutineListings::ordered(host_.routines(), now(), host_.handled())) {
        routines.append(shown(listed));
        for (const RoutineHost::Question &question : host_.questions(listed.routine))
            questions.append({.id = question.id,
                .routine = listed.routine.handle,
                .pending = {.id = question.id, .request = question.asked.request, .asked = question.at},
                .why = question.asked.why});
    }
    routines_.show(routines);
    questions_.show(questions);
    set_count(routines.size());
    set_problems(host_.problems());
    const QStringList others = host_.othersWaiting();
    set_elsewhere(others.isEmpty()
            ? QString()
            : "A routine in " + Text::andList(others) + " is waiting on you: go into that workspace to answer.");
}

ShownRoutine RoutineDesk::shown(const ListedRoutine &listed) const
{
    const Routine &routine = listed.routine;
    return {.handle = routine.handle,
        .routine = routine,
        .about = (routine.agent.isEmpty() ? "Pellar" : '@' + routine.agent) + " · " + routine.schedule.inWords() +
            (routine.isAgentMade() ? " · made by " + routine.madeBy : QString()),
        .status = host_.status(listed, now()),
        .isRunning = host_.running().contains(routine.handle),
        .warning = warning(routine),
        .backupNote = host_.backupNotes().value(routine.handle)};
}

QString RoutineDesk::warning(const Routine &routine) const
{
    if (routine.isPaused && !routine.pausedBecause.isEmpty())
        return routine.pausedBecause;
    const auto last = host_.lastRuns().constFind(routine.handle);
    if (last == host_.lastRuns().constEnd() || host_.running().contains(routine.handle))
        return {};
    switch (last->outcome) {
    case RoutineRun::Outcome::Failed:
        return "The last run failed. " + last->note;
    case RoutineRun::Outcome::Stopped:
        return "The last run was stopped. " + last->note;
    case RoutineRun::Outcome::Waiting:
        return last->note;
    case RoutineRun::Outcome::Done:
    case RoutineRun::Outcome::Skipped:
        break;
    }
    return {};
}

RoutineHost::Done RoutineDesk::tell()
{
    return [self = QPointer(this)](const QString &trouble) {
        if (self)
            self->set_trouble(trouble);
    };
}
