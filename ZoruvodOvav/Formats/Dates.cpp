#include "Formats/Dates.h"

#include <QRegularExpression>

QString Dates::written(const QDateTime &time)
{
    return time.toUTC().toString("yyyy-MM-dd'T'HH:mm:ss'Z'");
}

std::optional<QDateTime> Dates::read(const QString &text)
{
    static const QRegularExpression whole(R"(^\d{4}-\d\d-\d\d(T\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:?\d\d))?$)");
    const QRegularExpressionMatch match = whole.match(text);
    if (!match.hasMatch())
        return {};
    const QDateTime time = QDateTime::fromString(match.hasCaptured(1) ? text : text + "T00:00:00Z", Qt::ISODateWithMs);
    return time.isValid() ? std::optional(time.toUTC()) : std::nullopt;
}
