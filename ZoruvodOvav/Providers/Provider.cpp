#include "Providers/Provider.h"

#include "Platform/Json.h"
#include "Platform/Text.h"

using JsonObject::object, JsonObject::text;

ProviderReply ProviderReply::failed(const QString &why)
{
    return {.http = {.status = 502, .body = JsonText::ordered(Json{{"error", {{"message", why}}}})}};
}

// A page comes from something on the way to the vendor. Nobody wants to read its source.
static QString saidIn(const HTTPReply &reply)
{
    const Json said = JsonText::read(reply.body).value_or(Json());
    for (const Json *place : {&object(said, "error"), &object(object(said, "response"), "error"), &said})
        if (const std::optional<QString> message = text(*place, "message"))
            return *message;
    return text(said, "error").value_or(said.is_null() && !reply.body.trimmed().startsWith('<') ? reply.text() : "");
}

QString ProviderReply::whyFailed() const
{
    const QString said = Text::first(saidIn(http).trimmed(), 300);
    return "(HTTP " + QString::number(http.status) + ")." + Text::following(" ", said) +
        (said.isEmpty() || said.back().isPunct() ? "" : ".") +
        (http.status == 404 ? " If the model is no longer offered, choose another in AIs, and in the agent's profile." : "");
}
