#include "Providers/Cloud/CloudWork.h"

#include "Platform/Json.h"
#include "Providers/Cloud/CloudClient.h"
#include "Providers/Cloud/CloudValues.h"

#include <QRegularExpression>
#include <QSize>
#include <QtEndian>

static void require(bool holds, CloudFailure::Reason otherwise = CloudFailure::InvalidResponse)
{
    if (!holds)
        throw CloudFailure(otherwise);
}

CloudOutcome CloudClient::work(const CloudWork &work, const QString &owner, const CloudAccess &access) const
{
    if (const auto *usage = std::get_if<CloudWork::Usage>(&work.what); usage && !privateMembership()) {
        require(usage->catalog.rights.accountId == owner);
        CloudCatalog catalog = usage->catalog;
        catalog.balance = this->usage(access());
        return {catalog.balance.plan == usage->catalog.balance.plan ? catalog : this->catalog(owner, access())};
    }
    if (const auto *generation = std::get_if<CloudWork::Generate>(&work.what)) {
        require(catalog(owner, access()).permits(generation->input), CloudFailure::UsageUnavailable);
        return generate(generation->input, generation->id, access, generation->update);
    }
    if (const auto *checkout = std::get_if<CloudWork::Checkout>(&work.what))
        return this->checkout(*checkout, access());
    if (const auto *portal = std::get_if<CloudWork::Portal>(&work.what))
        return this->portal(portal->id, access());
    if (const auto *inspected = std::get_if<CloudWork::Inspect>(&work.what))
        return inspect(inspected->id, access());
    if (const auto *preview = std::get_if<CloudWork::Preview>(&work.what))
        return this->preview(preview->file, access());
    if (const auto *removed = std::get_if<CloudWork::Remove>(&work.what)) {
        remove(removed->file, access());
        return {CloudOutcome::Removed()};
    }
    return {catalog(owner, access())};
}

CloudOutcome CloudClient::checkout(const CloudWork::Checkout &checkout, const QString &access) const
{
    const CloudValues &values = CloudValues::known();
    Json body{{"plan", nameOf(checkout.plan)}};
    if (isProduction()) {
        require(checkout.acceptedMonthlyTerms && checkout.confirmedLocation, CloudFailure::Rejected);
        body["consent"] = "us-monthly-v1";
        if (checkout.purchaseUse) {
            body["purchase_use"] = nameOf(*checkout.purchaseUse);
            body["location"] = "us-billing-first-use-v1";
        }
    } else {
        require(!checkout.purchaseUse && !checkout.confirmedLocation, CloudFailure::Rejected);
    }
    const CloudReply order = request("POST", "billing/checkout", body, {.access = access, .key = text(checkout.id)});
    const QString id = order.get<QString>("checkout");
    const std::optional<QString> url = order.find<QString>("url");
    require(order.get<bool>("testOnly") != isProduction() && order.get<QString>("currency") == "usd");
    require(order.get<qint64>("amountCents") == (isProduction() ? 5000 : 1000) && (url || !isProduction()));
    static const QRegularExpression digits("\\A[0-9A-Fa-f]{64}\\z");
    const QString mark = (isProduction() ? values.liveCheckout : values.testCheckout) + values.checkoutVersion;
    require(id.startsWith(mark) && digits.match(id.mid(mark.size())).hasMatch());
    if (url)
        return {CloudOutcome::Browser{billingURL(*url, false), id}};
    return {CloudOutcome::Checkout{checkout.plan, id}};
}

CloudOutcome CloudClient::portal(const QUuid &id, const QString &access) const
{
    const CloudReply portal = request("POST", "billing/portal", Json::object(), {.access = access, .key = text(id)});
    require(portal.get<bool>("testOnly") != isProduction());
    return {CloudOutcome::Browser{billingURL(portal.get<QString>("url"), true)}};
}

QUrl CloudClient::billingURL(const QString &text, bool portal) const
{
    const CloudValues &values = CloudValues::known();
    const QString host = portal ? values.portalHost : values.checkoutHost;
    const QString mark = isProduction() ? values.liveCheckout : values.testCheckout;
    const QStringList paths = portal ? QStringList{"/p/session/"} : QStringList{"/c/pay/" + mark, "/g/pay/" + mark};
    // The raw text is looked at too: reading it as an address makes its host lower case, for one.
    const QUrl url(text, QUrl::StrictMode);
    require(
        text.startsWith("https://" + host + '/') && url.isValid() && url.host() == host && url.port() == -1 && url.userInfo().isEmpty());
    const QString path = url.path(QUrl::FullyDecoded);
    const bool isKnown =
        std::ranges::any_of(paths, [&](const QString &beginning) { return path.startsWith(beginning) && path.size() > beginning.size(); });
    require(isKnown || (portal && path == "/p/session" && !url.query().isEmpty()));
    return url;
}

// The size that a PNG's first bytes tell; nothing for anything else.
static std::optional<QSize> sizeOfPNG(const QByteArray &data)
{
    if (data.size() < 45 || !data.startsWith("\x89PNG\r\n\x1a\n") || data.mid(12, 4) != "IHDR")
        return {};
    const auto side = [&](qsizetype at) { return int(std::min<quint32>(qFromBigEndian<quint32>(data.constData() + at), 1 << 30)); };
    return QSize(side(16), side(20));
}

CloudOutcome CloudClient::preview(const QString &file, const QString &access) const
{
    require(fileID(file));
    const CloudReply link = request("POST", "files/" + file, {}, {.access = access});
    const QString url = link.get<QString>("url");
    const qint64 expires = link.get<qint64>("expires");
    const QString beginning = "/v1/files/" + file + "?grant=" + QString::number(expires) + '.';
    static const QRegularExpression digits("\\A[0-9A-Fa-f]{64}\\z");
    // Whether it still holds is for the service to say: by a wrong clock, a picture that is paid for would never be fetched.
    require(url.startsWith(beginning) && digits.match(url.mid(beginning.size())).hasMatch());

    const CloudReply reply = request("GET", url.mid(QString("/v1/").size()), {}, {.access = access});
    require(reply.get<QString>("id") == file && reply.get<bool>("generated") && reply.get<QString>("media") == "image/png");
    const qint64 kept = reply.get<qint64>("expires");
    const auto [data, isWhole] =
        QByteArray::fromBase64Encoding(reply.get<QString>("data").toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    require(
        isWhole == QByteArray::Base64DecodingStatus::Ok && kept >= expires && data.size() <= (privateMembership() ? 3'145'728 : 140'000));
    const std::optional<QSize> size = sizeOfPNG(data);
    require(size && std::min(size->width(), size->height()) >= 1 && std::max(size->width(), size->height()) <= 2048);
    return {CloudOutcome::Image{data, kept}};
}

void CloudClient::remove(const QString &file, const QString &access) const
{
    require(fileID(file));
    request("DELETE", "files/" + file, {}, {.access = access});
}
