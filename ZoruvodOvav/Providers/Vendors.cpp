#include "Providers/Vendors.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Preferences.h"
#include "Platform/Wording.h"

QUrl Vendors::address(const QString &provider, const QString &path)
{
    static const QMap<QString, QString> usual{
        {"anthropic", "https://api.anthropic.com"},
        {"google", "https://generativelanguage.googleapis.com"},
        {"openai", "https://api.openai.com"},
        {"xai", "https://api.x.ai"},
    };
    const QString chosen = Preferences::shared().text("address." + provider);
    const QUrl address((chosen.isEmpty() ? usual.value(provider) : chosen) + path);
    if (address.scheme() != "https" && !(address.scheme() == "http" && address.host() == "127.0.0.1"))
        throw Failure("The address that is set for " + provider +
            " would show your key to others: it has to begin with https://, or with http://127.0.0.1 for a program on this " MACHINE ".");
    return address;
}

HTTPHeaders Vendors::keyHeaders(const QString &provider, const QString &apiKey)
{
    if (provider == "anthropic")
        return {{"x-api-key", apiKey}, {"anthropic-version", "2023-06-01"}};
    if (provider == "google")
        return {{"x-goog-api-key", apiKey}};
    return {{"Authorization", "Bearer " + apiKey}};
}

qint64 Vendors::statusOf(const Json &failure)
{
    static const QMap<QString, qint64> passing{
        {"overloaded_error", 529},
        {"api_error", 500},
        {"timeout_error", 504},
        {"rate_limit_error", 429},
        {"server_error", 500},
        {"rate_limit_exceeded", 429},
        {"UNAVAILABLE", 503},
        {"INTERNAL", 500},
        {"DEADLINE_EXCEEDED", 504},
        {"RESOURCE_EXHAUSTED", 429},
    };
    for (const Json *error :
        {&JsonObject::object(failure, "error"), &JsonObject::object(JsonObject::object(failure, "response"), "error"), &failure})
        for (const char *name : {"type", "code", "status"}) {
            if (const auto status = passing.constFind(JsonObject::text(*error, name).value_or("")); status != passing.cend())
                return *status;
            if (const qint64 status = JsonObject::integer(*error, name).value_or(0); status >= 400)
                return status;
        }
    return 400;
}

bool Vendors::isOf(const Json &object, const char *type)
{
    return JsonObject::text(object, "type") == type;
}

void Vendors::addSource(QList<Source> &sources, const std::optional<QString> &url, const std::optional<QString> &title)
{
    if (url && std::ranges::find(sources, *url, &Source::url) == sources.end())
        sources.append({title.value_or(*url), *url});
}

QString Vendors::caption(const Attachment &attachment)
{
    return "(Attached: " + attachment.path + ')';
}

std::string Vendors::base64(const Attachment &attachment)
{
    return attachment.data.toBase64().toStdString();
}
