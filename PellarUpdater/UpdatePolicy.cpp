#include "PellarUpdater/UpdatePolicy.h"

#include "Platform/Failure.h"

#include <QRegularExpression>
#include <QUrl>

static UpdatePolicy &held()
{
    static UpdatePolicy policy;
    return policy;
}

void UpdatePolicy::set(const UpdatePolicy &policy)
{
    held() = policy;
}

const UpdatePolicy &UpdatePolicy::current()
{
    return held();
}

static bool isThisComputer(const QString &host)
{
    return host.section(':', 0, 0) == "127.0.0.1";
}

QString UpdatePolicy::address(const QString &host, const QString &file)
{
    return (isThisComputer(host) ? "http://" : "https://") + host + "/updates/stable/" + file;
}

UpdatePolicy UpdatePolicy::of(const QString &identifier, const QString &host, const QByteArray &hexadecimalKey)
{
    if (host.isEmpty())
        return {.identifier = identifier};
    return {.identifier = identifier, .feed = address(host, "latest.json"), .publicKey = QByteArray::fromHex(hexadecimalKey)};
}

void UpdatePolicy::validateTransport(const QString &address) const
{
    // Read from the text itself: as a QUrl it would lose the difference between large and small letters.
    static const QRegularExpression form(QRegularExpression::anchoredPattern("(https?)://([^/?#@:]+)(:[0-9]+)?(/[^?#]*)?"));
    const auto given = form.match(address), ours = form.match(feed);
    const auto isSame = [&](int part) { return given.captured(part) == ours.captured(part); };
    const bool isEncrypted = given.captured(1) == "https" && (given.captured(3).isEmpty() || given.captured(3) == ":443");
    const bool isAllowed = isThisComputer(ours.captured(2)) ? isSame(1) && isSame(3) : isEncrypted;
    if (!ours.hasMatch() || !given.hasMatch() || !isSame(2) || !isAllowed || !QUrl(address, QUrl::StrictMode).isValid())
        throw Failure("Updates must come from the Pellar update service over HTTPS.");
}
