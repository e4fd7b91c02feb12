#include "Providers/Provider.h"

ProviderReply ProviderReply::streamFailed(const std::optional<Json> &error)
{
    const Json plain = {{"error", {{"message", "The reply stream ended before the reply was complete."}}}};
    return {.http = {.status = 502, .body = JsonText::ordered(error.value_or(plain))}};
}
