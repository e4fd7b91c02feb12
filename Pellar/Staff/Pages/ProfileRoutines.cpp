#include "Staff/Pages/ProfileRoutines.h"

ProfileRoutines::ProfileRoutines(QObject *parent) : RoutineFollower(parent)
{
    for (const auto signal : {&ProfileRoutines::whoseChanged, &ProfileRoutines::chiefChanged, &ProfileRoutines::nowChanged})
        connect(this, signal, this, &ProfileRoutines::update);
    connect(this, &ProfileRoutines::changed, this, &ProfileRoutines::update);
}

ProfileItem ProfileRoutines::item(const ListedRoutine &listed) const
{
    const Routine &routine = listed.routine;
    return {.title = routine.name + " · " + routine.schedule.inWords(),
        .detail = roster().status(listed, now(), "Next: "),
        .symbol = routine.isPaused ? "pause.circle" : "clock.arrow.circlepath"};
}

void ProfileRoutines::update()
{
    const QList<Routine> &all = roster().routines();
    QList<Routine> routines;
    if (whose().canConvert<Agent>())
        routines = Routines::done(whose().value<Agent>(), all);
    if (whose().canConvert<Team>())
        routines = RoutineListings::done(
            whose().value<Team>(), chief().canConvert<Agent>() ? std::optional(chief().value<Agent>()) : std::nullopt, all);
    if (whose().canConvert<Project>())
        routines = RoutineListings::of(whose().value<Project>(), all);
    QList<ProfileItem> items;
    for (const ListedRoutine &listed : RoutineListings::ordered(routines, now(), roster().handled()))
        items.append(item(listed));
    set_items(items);
}
