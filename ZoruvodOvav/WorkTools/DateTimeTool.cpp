#include "WorkTools/DateTimeTool.h"

#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QTimeZone>

const ToolDefinition &DateTimeTool::definition() const
{
    static const ToolDefinition definition{.name = "get_current_date_time",
        .description = "Get the current date, time and time zone on the user's " MACHINE
                       ". Use it whenever an answer depends on today's date or the time now.",
        .inputSchema = R"json({"type": "object", "properties": {}, "required": [], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

ToolOutput DateTimeTool::run(const ToolInput &, const ToolContext &) const
{
    const QDateTime now = QDateTime::currentDateTime();
    const int offset = now.offsetFromUtc();
    const QString zone = offset == 0 ? "Z" : (offset < 0 ? '-' : '+') + QTime(0, 0).addSecs(std::abs(offset)).toString("HHmm");
    return {.text = Text::dateAndTime(now, Text::Width::Wide) + "\nISO 8601: " + now.toString("yyyy-MM-dd'T'HH:mm:ss") + zone +
            "\nTime zone: " + QString::fromLatin1(now.timeZone().id()),
        .summary = Text::dateAndTime(now)};
}
