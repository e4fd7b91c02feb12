#include "Providers/Cloud/CloudEvents.h"

#include "Platform/Json.h"
#include "Providers/Cloud/CloudClient.h"

#include <QRegularExpression>

static void require(bool holds)
{
    if (!holds)
        throw CloudFailure(CloudFailure::InvalidResponse);
}

CloudJob CloudEvents::jobOf(const CloudReply &reply, const QUuid &key, const std::optional<CloudService> &service)
{
    CloudJob job{.id = reply.get<QString>("id"),
        .service = reply.get<CloudService>("service"),
        .state = reply.get<CloudJob::State>("state"),
        .output = reply.find<QString>("output")};
    const bool hasPicture = job.service == CloudService::ImageGeneration && job.state == CloudJob::State::Completed;
    require(job.id == CloudClient::text(key) && job.service == service.value_or(job.service));
    require(hasPicture ? CloudClient::fileID(job.output.value_or("")) : !job.output);
    return job;
}

void CloudEvents::call(const CloudReply &event, const Json &json)
{
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,128}\\z");
    const QString name = event.get<QString>("name"), id = event.get<QString>("id");
    const Json *arguments = JsonObject::member(json, "arguments");
    require(offered.contains(name) && form.match(id).hasMatch() && calls.size() < 8 && arguments && arguments->is_object());
    require(std::ranges::find(calls, id, &CloudCall::id) == calls.end());
    const QByteArray input = JsonText::compact(*arguments);
    require(input.size() <= 65'536);
    calls.append({id, name, QString::fromUtf8(input)});
}

bool CloudEvents::line(const QByteArray &line)
{
    if (line.isEmpty() || line.startsWith(':'))
        return false;
    require(!finished && line.startsWith("data:"));
    const std::optional<Json> json = JsonText::read(line.mid(5));
    require(json && json->is_object());
    const CloudReply event(*json);
    const QString type = event.get<QString>("type");
    if (type == "text" || type == "tool_request") {
        require(service == CloudService::Intelligence);
        if (type == "tool_request") {
            call(event, *json);
            return false;
        }
        const QString longer = text + event.get<QString>("delta");
        require(longer.toUtf8().size() <= 32'768);
        text = longer;
        return true;
    }
    if (type == "reconcile") {
        require(event.get<QString>("id") == CloudClient::text(key));
    } else {
        require(type == "settlement" || type == "prior");
        job = jobOf(event.get<CloudReply>("job"), key, service);
        if (type == "settlement" && job->state == CloudJob::State::Completed)
            job->calls = calls;
    }
    finished = true;
    return false;
}
