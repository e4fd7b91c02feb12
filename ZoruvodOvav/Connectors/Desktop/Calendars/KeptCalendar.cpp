#include "Connectors/Desktop/Calendars/KeptCalendar.h"

#include <sqlite3.h>

using namespace CalendarComponents;

// The service notes which state of the server it has once it has fetched everything. One query sees one state of the file.
static constexpr char everything[] = "SELECT value, 1 FROM ECacheKeys WHERE key = 'user::ecmb::sync-tag' AND value <> '' "
                                     "UNION ALL SELECT zone, 0 FROM timezones "
                                     "UNION ALL SELECT ECacheOBJ, 0 FROM ECacheObjects WHERE ECacheState <> 3"; // 3 are deleted

static QList<QByteArray> entriesOf(const QString &id)
{
    struct Content {
        QList<QByteArray> entries;
        bool isWhole = false;
    } content;
    const auto add = +[](void *to, int, char **values, char **) {
        auto &content = *static_cast<Content *>(to);
        if (*values[1] == '1')
            content.isWhole = true;
        else
            content.entries.append(values[0]);
        return 0;
    };
    const QString file = QString::fromUtf8(e_get_user_cache_dir()) + "/calendar/" + id + "/cache.db";
    sqlite3 *opened = nullptr;
    const int opening = sqlite3_open_v2(file.toUtf8().constData(), &opened, SQLITE_OPEN_READONLY, nullptr);
    const std::shared_ptr<sqlite3> database(opened, sqlite3_close);
    if (opening != SQLITE_OK || sqlite3_busy_timeout(opened, 1000) != SQLITE_OK ||
        sqlite3_exec(opened, everything, add, &content, nullptr) != SQLITE_OK || !content.isWhole)
        throw Failure("Its events aren't all known.");
    return content.entries;
}

// Some entries name a zone that everybody knows, and don't bring it.
static ICalTimezone *zone(const char *name, gpointer zones, GCancellable *cancellable, GError **error)
{
    if (ICalTimezone *own = e_cal_client_tzlookup_icalcomp_cb(name, zones, cancellable, error))
        return own;
    const char *known = e_cal_match_tzid(name);
    return known ? i_cal_timezone_get_builtin_timezone_from_tzid(known) : nullptr;
}

KeptCalendar::KeptCalendar(const QString &id, const CalendarWork &work) : times_({zone, zones_.get()}, work)
{
    for (const QByteArray &text : entriesOf(id)) {
        const Component entry = parsed(text);
        if (!entry)
            throw Failure("One of its events can't be read.");
        if (i_cal_component_isa(entry.get()) == I_CAL_VTIMEZONE_COMPONENT)
            i_cal_component_add_component(calendar_.get(), entry.get());
        else
            events_.append(entry);
    }
    for (const Component &event : events_)
        for (const Property &start : properties(event.get(), I_CAL_DTSTART_PROPERTY))
            if (!parameter(start, I_CAL_TZID_PARAMETER).isEmpty() && !times_.form(start).isDay && !times_.form(start).zone)
                throw Failure("The time zone of one of its events isn't known."); // it would be listed at a wrong hour
}

bool KeptCalendar::isWhole(const QString &id)
{
    try {
        entriesOf(id);
        return true;
    } catch (const Failure &) {
        return false;
    }
}
