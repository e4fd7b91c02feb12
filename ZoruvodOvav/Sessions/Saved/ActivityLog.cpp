#include "Sessions/Saved/ActivityLog.h"

#include "Formats/Dates.h"
#include "Platform/Failure.h"
#include "Platform/GrowingFiles.h"
#include "Platform/Json.h"

#include <QDir>

void ActivityLog::add(const QString &event, const QString &session, const Json &values) const
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    Json line = values;
    line["event"] = event;
    line["session"] = session;
    line["time"] = Dates::written(now);
    try {
        Files::makeFolder(folder);
        Files::append(folder + '/' + now.toString("yyyy-MM-dd") + ".jsonl", JsonText::compact(line));
    } catch (const Failure &) {
        // The session goes on without the line.
    }
}

static std::optional<ToolStep> step(const QByteArray &line)
{
    if (!line.contains(R"("event":"tool")"))
        return {};
    const Json read = JsonText::read(line).value_or(Json());
    const auto text = [&](const char *name) { return JsonObject::text(read, name); };
    const std::optional<QDateTime> at = Dates::read(text("time").value_or(""));
    if (text("event") != "tool" || !JsonObject::boolean(read, "succeeded").value_or(false) || !text("tool") || !at)
        return {};
    return ToolStep{.name = *text("tool"),
        .input = text("input").value_or(""),
        .summary = text("summary").value_or(""),
        .succeeded = true,
        .at = *at,
        .session = text("session")};
}

QList<ToolStep> ActivityLog::steps(const std::optional<QSet<QString>> &tools, qint64 limit) const
{
    static GrowingFiles<ToolStep> logs(step);
    QList<ToolStep> steps;
    for (const QString &day : QDir(folder).entryList({"*.jsonl"}, QDir::Files | QDir::Hidden, QDir::Name | QDir::Reversed)) {
        const QList<ToolStep> written = logs.entries(folder + '/' + day);
        for (auto step = written.crbegin(); step != written.crend(); ++step) {
            if (tools && !tools->contains(step->name))
                continue;
            steps.append(*step);
            if (steps.size() == limit)
                return steps;
        }
    }
    return steps;
}
