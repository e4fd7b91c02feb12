#pragma once

#include "Platform/Wording.h"

#include <QDateTime>
#include <QList>
#include <QStringList>
#include <memory>
#include <optional>
#include <stop_token>

// What the desktop keeps in calendars, task lists and memo lists.
enum class CalendarKind { Events, Tasks, Memos };

struct CalendarList {
    CalendarKind kind = CalendarKind::Events;
    QString id;
    QString title;
    QString account;
    bool isWritable = false;
    bool isUsual = false; // where new entries go when nobody says where
    bool isSubscribed = false; // others write it
};

// When an event takes place. A whole day has no time: it begins and ends at its own midnight.
struct CalendarSpan {
    QDateTime start;
    QDateTime end;
    bool isAllDay = false;
};

struct CalendarPerson {
    enum class Answer { None, Accepted, Declined, Maybe, Unknown };
    QString name; // or the address of who has none
    Answer answer = Answer::Unknown;
};

// An event (one occurrence of it), a task or a memo, as it was read.
struct CalendarEntry {
    CalendarList list;
    QString id; // of all its occurrences; begins with the list's, since it is unique only there
    QString title;
    QString notes;
    bool repeats = false;

    // Of events
    CalendarSpan span;
    QString location;
    QString link;
    QList<CalendarPerson> people;
    QString organizer;
    bool isOthers = false; // somebody else arranged it

    // Of tasks
    std::optional<QDateTime> due;
    bool dueHasTime = false;
    bool isDone = false;
    std::optional<QDateTime> doneOn;
    int priority = 0; // 1 is the highest, 9 the lowest, 0 none

    // Of memos
    std::optional<QDateTime> changed;
    std::optional<QDateTime> created;
    QStringList attachments;

    // What the store needs to change it.
    QByteArray component;
    std::optional<QDateTime> occurrence; // when it would take place, had nobody moved it
};

// What is set anew; the rest of an entry stays.
struct CalendarChange {
    struct Due {
        std::optional<QDateTime> at{};
        bool hasTime = false; // then the user is told at that time
    };
    std::optional<QString> title{};
    std::optional<QString> notes{};
    std::optional<QString> location{};
    std::optional<QString> link{};
    std::optional<CalendarSpan> span{};
    std::optional<Due> due{};
    std::optional<int> priority{};
    std::optional<bool> isDone{};
    std::optional<CalendarList> list{}; // where it moves to
};

// The calendars of the user's desktop, for one piece of work. All of it blocks, ends with `Cancelled` when the work is stopped, and fails
// with the store's own reason.
class CalendarStore {
public:
    // `things` are what can't be reached when it fails: "calendars".
    static std::shared_ptr<CalendarStore> open(const QString &things);
    virtual ~CalendarStore() = default;

    virtual QList<CalendarList> lists(CalendarKind kind) = 0;
    // The occurrences of events between two times. Where a server says nothing, `evenOld` adds those known before: to be read, not changed.
    virtual QList<CalendarEntry> events(
        const QList<CalendarList> &lists, const QDateTime &from, const QDateTime &to, bool evenOld = false) = 0;
    // All events, tasks or memos; a repeating one once.
    virtual QList<CalendarEntry> entries(const QList<CalendarList> &lists) = 0;
    virtual std::optional<CalendarEntry> entry(CalendarKind kind, const QString &id) = 0;

    // These give back what the store holds afterwards.
    virtual CalendarEntry add(const CalendarList &list, const CalendarChange &entry) = 0;
    virtual CalendarEntry change(const CalendarEntry &entry, const CalendarChange &change, bool andFollowing) = 0;
    virtual void remove(const CalendarEntry &entry, bool andFollowing) = 0;

    // The lists that couldn't be read meanwhile, each with its reason.
    virtual QStringList troubles() const = 0;
};

inline const QString noCalendars =
    "the desktop's calendar service is missing on this " MACHINE ". The user can install the package evolution-data-server.";

// The one function that the part offers.
using MakeCalendarStore = CalendarStore *(std::stop_token stop);
