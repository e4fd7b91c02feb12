#include "Connectors/Desktop/CalendarStore.h"

#include "Connectors/Desktop/DesktopPart.h"
#include "Platform/Wait.h"

std::shared_ptr<CalendarStore> CalendarStore::open(const QString &things)
{
    const QString trouble = "The user's " + things + " can't be reached: ";
    const auto make = partOfDesktop<MakeCalendarStore>("EvolutionCalendars", "makeCalendarStore", trouble + noCalendars);
    try {
        return std::shared_ptr<CalendarStore>(make(WorkContext::current().stop));
    } catch (const Failure &failure) {
        throw Failure(trouble + failure.message());
    }
}
