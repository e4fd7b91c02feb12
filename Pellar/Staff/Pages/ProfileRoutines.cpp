#include "Staff/Pages/ProfileRoutines.h"

ProfileRoutines::ProfileRoutines(QObject *parent) : QObject(parent)
{
    for (const auto signal : {&ProfileRoutines::whoseChanged, &ProfileRoutines::chiefChanged, &ProfileRoutines::nowChanged})
        connect(this, signal, this, &ProfileRoutines::update);
    for (const auto signal : {&RoutineHost::routinesChanged, &RoutineHost::handledChanged, &RoutineHost::runningChanged, &RoutineHost::lastRunsChanged})
        connect(&RoutineHost::shared(), signal, this, &ProfileRoutines::update);
}

ProfileItem ProfileRoutines::item(const ListedRoutine &listed, const QDateTime &now)
{
    const Routine &routine = listed.routine;
    return {.title = routine.name + " · " + routine.schedule.inWords(),
        .detail = RoutineHost::shared().status(listed, now, "Next: "),
        .symbol = routine.isPaused ? "pause.circle" : "clock.arrow.circlepath"};
}

void ProfileRoutines::update()
{
    const QList<Routine> &all = RoutineHost::shared().routines();
    QList<Routine> routines;
    if (whose().canConvert<Agent>())
        routines = Routines::done(whose().value<Agent>(), all);
    if (whose().canConvert<Team>())
        routines = RoutineListings::done(
            whose().value<Team>(), chief().canConvert<Agent>() ? std::optional(chief().value<Agent>()) : std::nullopt, all);
    if (whose().canConvert<Project>())
        routines = RoutineListings::of(whose().value<Project>(), all);
    QList<ProfileItem> items;
    for (const ListedRoutine &listed : RoutineListings::ordered(routines, now(), RoutineHost::shared().handled()))
        items.append(item(listed, now()));
    set_items(items);
}
