#pragma once

#include "Connectors/Desktop/GLibWork.h"

#include <QDateTime>
#include <functional>
#include <optional>
#define LIBICAL_GLIB_UNSTABLE_API 1
#include <libecal/libecal.h>

// What a calendar's entries are written in: components, which have properties.
using Component = std::shared_ptr<ICalComponent>;
using Property = std::shared_ptr<ICalProperty>;
using Time = std::shared_ptr<ICalTime>;

// How a time is written: as a day, or in a time zone. Without one it means the same hour everywhere.
struct Form {
    bool isDay = false;
    ICalTimezone *zone = nullptr;
};

namespace CalendarComponents {

QList<Property> properties(ICalComponent *component, ICalPropertyKind kind);
void removeAll(ICalComponent *component, std::initializer_list<ICalPropertyKind> kinds);
QString parameter(const Property &property, ICalParameterKind kind);
Component parsed(const QByteArray &text);
QByteArray textOf(ICalComponent *component);

// The user's own, which the program goes by too.
ICalTimezone *ownZone();
QDate dateOf(const ICalTime *time);
QDateTime momentOf(const ICalTime *time, const Form &form);
Time written(const QDateTime &moment, const Form &form);

void addTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form);
void setTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form);

// Changes the text of each rule by which an event repeats.
void changeRules(ICalComponent *component, const std::function<void(QString &rule)> &change);
void setText(ICalComponent *component, ICalPropertyKind kind, const std::optional<QString> &text);

}
