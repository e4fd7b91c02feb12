/*
 * Builds, sends and checks the requests to the hosted service. request() is the whole path:
 * makeRequest() assembles the call, send() carries it out, and checked() turns the response into a
 * CloudReply or throws. Under a private membership, refuseUnfit() first compares the method, path,
 * tokens and key with fixed rules, so an unfit request fails before anything is sent. Failures of
 * transport and of status both end as CloudFailure, which is what callers need to handle.
 */
#include "Providers/Cloud/CloudClient.h"

#include "Platform/Json.h"
#include "Providers/Cloud/CloudValues.h"

#include <QRegularExpression>
#include <QSet>

using namespace std::chrono_literals;

CloudClient::CloudClient(const QUrl &address, Service service) :
    address_(address), service_(service), session_(std::make_shared<HTTPSession>(35s, 1800s, HTTPSession::Cookies::Refused))
{
    // An empty address fails here, so a constructed client always has one to build its URLs from.
    if (address.isEmpty())
        throw CloudFailure(CloudFailure::Unavailable);
}

bool CloudClient::fileID(const QString &text)
{
    // \A and \z bind the whole text; unlike $, \z doesn't let a trailing line break through. Both
    // letter cases pass here, while isFileRequest() takes only lower case in the id.
    static const QRegularExpression form("\\Afile_[0-9A-Fa-f]{32}\\z");
    return form.match(text).hasMatch();
}

bool CloudClient::isReceipt(const QString &path)
{
    static const QRegularExpression form("\\Agenerations/[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}\\z");
    return form.match(path).hasMatch();
}

// Reading a file needs a grant in the query: ten digits, a dot and 64 hex digits. POST and DELETE
// name the file without one, and POST also goes to plain "files".
bool CloudClient::isFileRequest(const QString &method, const QString &path)
{
    static const QRegularExpression plain("\\Afiles/file_[0-9a-f]{32}\\z"),
        granted("\\Afiles/file_[0-9a-f]{32}\\?grant=[0-9]{10}\\.[0-9A-Fa-f]{64}\\z");
    if (method == "GET")
        return granted.match(path).hasMatch();
    return (method == "POST" && path == "files") || ((method == "POST" || method == "DELETE") && plain.match(path).hasMatch());
}

void CloudClient::refuseUnfit(const QString &method, const QString &path, const Json &body, const Proofs &proofs) const
{
    // The match is on method and full path, so a new endpoint must be added here before a private
    // membership can call it. The onlyPilot entries pass outside production only.
    static const QSet<QString> known{"POST auth", "POST session", "DELETE session", "GET me", "PATCH me", "POST accounts",
        "POST handles/check", "PUT me/handle", "POST me/restore", "POST me/deletion", "GET me/sessions", "POST me/sessions/revoke-others",
        "POST me/recovery-code", "POST recovery/start", "POST recovery/complete", "GET membership", "POST billing/checkout",
        "POST billing/portal", "POST generations"},
        onlyPilot{"PUT me/sign-in-email", "PUT me/contact-email"}, charged{"billing/checkout", "billing/portal", "generations"};
    const CloudValues &values = CloudValues::known();
    const auto require = [](bool holds) {
        if (!holds)
            throw CloudFailure(CloudFailure::Rejected);
    };

    // Each token goes only to the service that gave it, and only where its kind belongs.
    if (!proofs.access.isEmpty()) {
        const QString step = JsonObject::text(body, "op").value_or("");
        const bool recovers =
            path == "recovery/complete" || (path == "auth" && (step == "recovery_challenge" || step == "recovery_verify"));
        const bool isMember = proofs.access.startsWith(values.productionAccess),
                   isRecovery = proofs.access.startsWith(values.productionRecovery);
        // In production a recovery step needs a recovery token and everything else a member token:
        // "auth" with op "recovery_verify" refuses a member token. Outside production, neither
        // production prefix is accepted.
        require(isProduction() ? (recovers ? isRecovery : isMember) : !isMember && !isRecovery);
    }
    // The prefix must be there in production and absent elsewhere.
    if (const std::optional<QString> refresh = JsonObject::text(body, "refresh"))
        require(refresh->startsWith(values.productionRotation) == isProduction());

    const bool isOfFile = isFileRequest(method, path), isOfReceipt = method == "GET" && isReceipt(path);
    if (isProduction()) {
        require(!(isOfFile || isReceipt(path)) || !proofs.access.isEmpty());
        if (charged.contains(path)) {
            const QUuid key(proofs.key);
            // QUuid reads several spellings, so the key is also compared with the written form of
            // what was parsed. An empty key parses to null and is refused.
            require(!key.isNull() && proofs.key.compare(text(key), Qt::CaseInsensitive) == 0 && !proofs.access.isEmpty());
        }
    }
    const QString name = method + ' ' + path;
    require(isOfFile || isOfReceipt || known.contains(name) || (!isProduction() && onlyPilot.contains(name)));
}

HTTPRequest CloudClient::makeRequest(
    const QString &method, const QString &path, const std::optional<Json> &body, const Proofs &proofs) const
{
    if (privateMembership())
        refuseUnfit(method, path, body.value_or(Json::object()), proofs);
    // Only a granted file read gets the larger size limit; the other requests stay at 256,000.
    const bool isDownload = privateMembership() && method == "GET" && isFileRequest(method, path);
    HTTPRequest request{.url = QUrl(address_.toString() + "/v1/" + path),
        .method = method,
        .silence = privateMembership() ? 35s : 12s,
        .sizeLimit = isDownload ? 4'200'000 : 256'000,
        .follows = [](const QUrl &) { return false; }};
    if (isProduction())
        request.headers["X-Pellar-Media"] = "1";
    if (body) {
        request.body = JsonText::ordered(*body);
        request.headers["Content-Type"] = "application/json";
    }
    // Empty values send no header. The access token is tested before "Bearer " is put in front,
    // since the prefix alone would count as a value.
    for (const auto &[name, value] : {std::pair("Authorization", proofs.access.isEmpty() ? QString() : "Bearer " + proofs.access),
             std::pair("Idempotency-Key", proofs.key), std::pair("X-Pellar-Reauthentication", proofs.approval)})
        if (!value.isEmpty())
            request.headers[name] = value;
    return request;
}

HTTPResponse CloudClient::send(const HTTPRequest &request) const
{
    try {
        return session_->send(request);
    } catch (const TransportFailure &failure) {
        // An answer over the size limit did arrive, so it counts as invalid rather than as the
        // service being unavailable.
        const bool isTooLong = failure.code() == TransportFailure::Code::DataLengthExceedsMaximum;
        throw CloudFailure(isTooLong ? CloudFailure::InvalidResponse : CloudFailure::Unavailable);
    }
}

static CloudFailure failureOf(const HTTPResponse &response, const QString &path, bool hasCode)
{
    // A body that isn't JSON or has no code gives an empty text, and the status alone then
    // decides.
    const QString code = JsonObject::text(JsonText::read(response.body).value_or(Json()), "code").value_or("");
    switch (response.status) {
    case 401:
        // The same status means a wrong code when the request carried one, and an expired sign-in
        // when it didn't.
        return path == "social/finish" ? CloudFailure::Rejected : hasCode ? CloudFailure::WrongCode : CloudFailure::Expired;
    case 403:
        if (path == "auth" && code == "REAUTH_REQUIRED")
            return CloudFailure::NeedsEmail;
        return code == "ACCOUNT_RESTRICTED"  ? CloudFailure::Restricted
            : code == "ENTITLEMENT_REQUIRED" ? CloudFailure::UsageUnavailable
                                             : CloudFailure::Rejected;
    case 404:
        // The slash matters: a 404 on "files/…" is a missing result, but on "files" itself it is a
        // rejection.
        return path.startsWith("files/") || path.startsWith("generations/") ? CloudFailure::MissingResult : CloudFailure::Rejected;
    case 409:
        if (code == "HANDLE_UNAVAILABLE")
            return CloudFailure::HandleTaken;
        return path == "me/deletion" && code == "CHECKOUT_PENDING" ? CloudFailure::CheckoutPending : CloudFailure::Conflict;
    case 422:
        if (path == "recovery/start")
            return CloudFailure::InvalidRecovery;
        return code == "INVALID_HANDLE" ? CloudFailure::InvalidHandle : CloudFailure::Rejected;
    case 429: {
        bool isNumber = false;
        const qint64 seconds = response.header("Retry-After").toLongLong(&isNumber);
        // Without a Retry-After, or with one that isn't a whole number, such as a date, the wait
        // is 60.
        return {CloudFailure::RateLimited, isNumber ? seconds : 60};
    }
    default:
        // Everything else is Rejected, including redirects, as makeRequest() has them not
        // followed.
        return response.status >= 500 && response.status <= 599 ? CloudFailure::Unavailable : CloudFailure::Rejected;
    }
}

CloudReply CloudClient::checked(const HTTPResponse &response, const QString &path, bool hasCode)
{
    if (response.status < 200 || response.status > 204)
        throw failureOf(response, path, hasCode);
    // A 204 has no body, so an empty object stands in for it.
    return CloudReply(response.status == 204 ? QByteArray("{}") : response.body);
}

CloudReply CloudClient::request(const QString &method, const QString &path, const std::optional<Json> &body, const Proofs &proofs) const
{
    // A "code" in the request body is what lets failureOf() tell a wrong code from an expired
    // sign-in.
    return checked(send(makeRequest(method, path, body, proofs)), path, body && body->contains("code"));
}
