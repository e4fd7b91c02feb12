#pragma once

#include "Connectors/Desktop/GLibWork.h"

#include <QDateTime>
#include <functional>
#include <optional>
#define LIBICAL_GLIB_UNSTABLE_API 1
#include <libecal/libecal.h>

// What a calendar's entries are written in: components, which have properties.
namespace CalendarComponents {

using Component = std::shared_ptr<ICalComponent>;
using Property = std::shared_ptr<ICalProperty>;
using Time = std::shared_ptr<ICalTime>;

// How a time is written: as a day, or in a time zone. Without one it means the same hour everywhere.
struct Form {
    bool isDay = false;
    ICalTimezone *zone = nullptr;
};

QList<Property> properties(ICalComponent *component, ICalPropertyKind kind);
void removeAll(ICalComponent *component, std::initializer_list<ICalPropertyKind> kinds);
QString parameter(const Property &property, ICalParameterKind kind);
Component parsed(const QByteArray &text);
QByteArray textOf(ICalComponent *component);

// The user's own, which the program goes by too.
ICalTimezone *ownZone();
QDateTime momentOf(const ICalTime *time, const Form &form);
Time written(const QDateTime &moment, const Form &form);

void addTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form);
void setTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form);

// Changes the text of each rule by which an event repeats.
void changeRules(ICalComponent *component, const std::function<void(QString &rule)> &change);
void setText(ICalComponent *component, ICalPropertyKind kind, const std::optional<QString> &text);

// The way from one start of what repeats to another, by the clock in the time zone in which each is written: its rules mean the days there,
// wherever the user is.
class Shift {
public:
    Shift(const QDateTime &from, const Form &was, const QDateTime &to, const Form &is);

    // The same way on from another of its times.
    QDateTime operator()(const QDateTime &time) const;

    // It goes on repeating from its new start: on the days that go with it, and as often as before.
    void moveRules(ICalComponent *component) const;

    const Form was;
    const Form is;
    const QDate before;
    const QDate after;

private:
    QString movedEnd(const QDate &day, const std::optional<QTime> &time, bool isUTC) const;

    const qint64 seconds_;
    const bool isStill_;
};
}
