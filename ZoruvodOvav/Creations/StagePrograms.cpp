#include "Creations/StagePrograms.h"

#include "Creations/Services.h"
#include "Creations/StageFindings.h"
#include "Platform/Failure.h"
#include "Platform/Programs/Shell.h"
#include "Platform/Text.h"
#include "Web/HTTP.h"

static constexpr std::chrono::seconds limit{300};

std::optional<QString> StageChecks::run(const QString &command, const QString &folder)
{
    try {
        const ShellResult result = Shell::run(command, folder, limit, 4000, {});
        if (result.timedOut)
            return "it took longer than " + QString::number(limit.count()) + " seconds";
        return result.exitCode == 0 ? std::nullopt : std::optional(result.output.trimmed());
    } catch (const Failure &failure) {
        return failure.message();
    }
}

// What is wrong with the answer to a GET, behind its path.
static std::optional<QString> problemAt(const QUrl &url, bool isPage)
{
    if (!url.isValid())
        return "got no answer.";
    try {
        const HTTPResponse answer = HTTP::session().send({.url = url, .whole = std::chrono::seconds(60)});
        if (!answer.isSuccess())
            return "answered " + QString::number(answer.status) + ": " + Text::first(answer.text(), 200);
        const QString type = answer.header("Content-Type");
        if (isPage && !type.contains("text/html"))
            return "is listed as a page but answered " + (type.isEmpty() ? "with no Content-Type" : type) + ": a page is text/html.";
        return {};
    } catch (const TransportFailure &) {
        return "got no answer.";
    }
}

QStringList StageChecks::routeProblems(
    const Json &object, const QString &file, const QString &list, const QString &command, const QString &folder)
{
    const QList<Json> routes = items(object, list);
    if (routes.isEmpty())
        return {needsItems(file, list)};
    const QString name = folder.section('/', -1), address = Services::program(command, folder, name, name, limit).address.chopped(1);
    QStringList problems;
    for (const Json &route : routes) {
        const QString method = JsonObject::text(route, "method").value_or("GET"), path = JsonObject::text(route, "path").value_or("");
        if (method.toUpper() != "GET" || !path.startsWith('/') || path.contains(':') || path.contains('{')) // it names a value
            continue;
        if (const std::optional<QString> problem = problemAt(QUrl(address + path), list == "pages"))
            problems.append("GET " + path + ' ' + *problem);
    }
    return problems;
}
