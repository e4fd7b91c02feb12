#pragma once

#include <QDateTime>
#include <optional>

// Times as files keep them.
namespace Dates {

// "2026-03-14T09:26:53Z": UTC, whole seconds.
QString written(const QDateTime &time);

// Reads that form, with any time zone, and a day alone, which is midnight UTC.
std::optional<QDateTime> read(const QString &text);

}
