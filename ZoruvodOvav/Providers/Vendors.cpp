#include "Providers/Vendors.h"

#include "Platform/Failure.h"
#include "Platform/Preferences.h"
#include "Platform/Wording.h"
#include "Web/HTTP.h"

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

HTTPReply Vendors::stream(const QUrl &url, const HTTPHeaders &headers, const QByteArray &body, const OnUpdate &onUpdate,
    const std::function<void()> &onRestart, const std::function<void(const Json &)> &onEvent)
{
    onUpdate({ProviderUpdate::Begins{}});
    const auto restart = [&] {
        onUpdate({ProviderUpdate::Begins{.isAnew = true}});
        onRestart();
    };
    return HTTP::postJSONEvents(
        url, headers, body, HTTP::session(), HTTP::retryPauses,
        [&](const QString &sentence) { onUpdate({ProviderUpdate::Retrying{sentence}}); }, restart, onEvent);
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
