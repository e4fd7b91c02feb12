/*
 * Reads what an account may use and how much it has left, and judges requests against it.
 * CloudClient::catalog() fetches the replies, rightsOf() and validated() turn them into values,
 * and offered() narrows the service's list to what those rights cover. A reply that breaks a rule
 * checked here fails as a whole with InvalidResponse, so no half-filled catalog is returned.
 * permits() then works from the stored values alone, without a request.
 */
#include "Providers/Cloud/CloudCatalog.h"

#include "Providers/Cloud/CloudClient.h"

using Subscription = CloudCatalog::Balance::Subscription;
using Status = Subscription::Status;

// From 75 to 89 it is Approaching, from 90 to 99 NearlyUsed, and at 100 Exhausted; below 75 there
// is none.
std::optional<CloudCatalog::Balance::Warning> CloudCatalog::Balance::warning() const
{
    if (percentUsed < 75)
        return {};
    return percentUsed < 90 ? Warning::Approaching : percentUsed < 100 ? Warning::NearlyUsed : Warning::Exhausted;
}

bool CloudCatalog::permits(const CloudInput &input) const
{
    if (!active() || !balance.canGenerate || !services.contains(input.service))
        return false;
    const bool isText = input.service == CloudService::Intelligence, readsDocuments = isText && rights.capabilities.documentProcessing;
    // A turn is decided here, so the document and prompt limits below don't apply to it. It must
    // go to Intelligence, and needs document rights only when it has images.
    if (input.turn)
        return isText && (readsDocuments || !input.turn->hasImages);
    if (input.document && (!readsDocuments || input.sampleDocument || input.document->isEmpty() || input.document->size() > 4096))
        return false;
    if (input.sampleDocument && !readsDocuments)
        return false;
    // Blanks alone don't count as a prompt, but they do count towards the size. That is measured
    // in UTF-8 bytes: 2,000 characters of three bytes each make 6,000 and are refused.
    return !input.prompt.trimmed().isEmpty() && input.prompt.toUtf8().size() <= 4096;
}

static void require(bool holds)
{
    if (!holds)
        throw CloudFailure(CloudFailure::InvalidResponse);
}

static CloudCatalog::Rights rightsOf(const CloudReply &reply)
{
    const CloudReply capabilities = reply.get<CloudReply>("capabilities");
    return {.accountId = reply.get<QString>("accountId"),
        .capabilities = {.cloudInference = capabilities.get<bool>("cloudInference"),
            .imageGeneration = capabilities.get<bool>("imageGeneration"),
            .documentProcessing = capabilities.get<bool>("documentProcessing")},
        .models = reply.get<QStringList>("models"),
        .limits = {.concurrentRequests = reply.get<CloudReply>("limits").get<qint64>("concurrentRequests")}};
}

static Subscription subscriptionOf(const CloudReply &reply)
{
    return {.status = reply.get<Status>("status"),
        .through = reply.get<qint64>("through"),
        .checkoutEnabled = reply.find<bool>("checkoutEnabled"),
        .portalEnabled = reply.find<bool>("portalEnabled"),
        .selectUse = reply.find<bool>("selectUse"),
        .purchaseUse = reply.find<CloudPurchaseUse>("purchaseUse"),
        .testOnly = reply.get<bool>("testOnly")};
}

// Ending still counts as paid; PastDue doesn't.
static bool isPaid(const Subscription &subscription)
{
    return subscription.status == Status::Active || subscription.status == Status::Ending;
}

CloudCatalog::Balance CloudClient::validated(const CloudReply &reply) const
{
    CloudCatalog::Balance balance{.plan = reply.get<QString>("plan"),
        .timeZone = reply.get<QString>("timeZone"),
        .percentUsed = reply.get<qint64>("percentUsed"),
        .resetsAt = reply.get<qint64>("resetsAt"),
        .pending = reply.get<bool>("pending"),
        .canGenerate = reply.get<bool>("canGenerate")};
    if (const std::optional<CloudReply> subscription = reply.find<CloudReply>("subscription"))
        balance.subscription = subscriptionOf(*subscription);
    require(balance.plan == "pro" || balance.plan == "free");
    require(balance.percentUsed >= 0 && balance.percentUsed <= 100 && balance.resetsAt >= 1 && balance.timeZone == "UTC");
    // A subscription must be a test one outside production and a real one in it. A paid one needs
    // an end time of at least 1, while the others may have 0.
    if (const auto &subscription = balance.subscription)
        require(subscription->testOnly != isProduction() && subscription->through >= (isPaid(*subscription) ? 1 : 0));
    return balance;
}

CloudCatalog::Balance CloudClient::usage(const QString &access) const
{
    return validated(request("GET", "billing/balance", {}, {.access = access}));
}

// What of the service's list the account may use. A service that this program doesn't know is left out.
static QList<CloudService> offered(const QStringList &names, const CloudCatalog::Rights &rights)
{
    QList<CloudService> services;
    for (const QString &name : names) {
        const std::optional<CloudService> service = valueNamed<CloudService>(name);
        if (!rights.capabilities.cloudInference || !service || !rights.models.contains(name) ||
            (service == CloudService::ImageGeneration && !rights.capabilities.imageGeneration))
            continue;
        // Only services that passed the test above are compared, so an unknown name may come
        // twice, but an offered one may not.
        require(!services.contains(*service));
        services.append(*service);
    }
    return services;
}

CloudCatalog CloudClient::catalog(const QString &owner, const QString &access) const
{
    CloudCatalog catalog;
    QStringList names;
    // A private membership gets everything in one reply, which is checked for contradictions.
    // Otherwise three requests are made, to paths that refuseUnfit() would reject under a private
    // membership, so the branches can't trade paths.
    if (privateMembership()) {
        const CloudReply reply = request("GET", "membership", {}, {.access = access});
        require(reply.get<qint64>("version") == 1);
        catalog.rights = rightsOf(reply.get<CloudReply>("rights"));
        catalog.balance = validated(reply.get<CloudReply>("balance"));
        names = reply.get<QStringList>("services");
        // These names refer to the fields of `rights` by position; reordering the members of
        // Rights would silently change what some of them mean.
        const auto &[accountId, can, models, limits] = catalog.rights;
        require(catalog.balance.subscription.has_value());
        const Subscription &subscription = *catalog.balance.subscription;
        const bool isPro = catalog.balance.plan == "pro";
        // While a test membership is looked at, it keeps its plan, but nothing can be done with it.
        const bool isHeld = !isProduction() && subscription.status == Status::Reviewing && can == CloudCatalog::Rights::Capabilities() &&
            names.isEmpty() && models.isEmpty() && limits.concurrentRequests == 0 && !catalog.balance.canGenerate;
        // A paid status requires the pro plan. Any other status must come without inference and,
        // unless held, without pro: PastDue with "free" passes, PastDue with "pro" fails.
        require(isPaid(subscription) ? isPro : !can.cloudInference && (!isPro || isHeld));
        // Both are optionals, so this asks that the reply states them, not that they are true.
        require(!isProduction() || (subscription.checkoutEnabled && subscription.portalEnabled));
        require(!catalog.balance.canGenerate || can.cloudInference);
    } else {
        catalog.rights = rightsOf(request("GET", "entitlements", {}, {.access = access}));
        catalog.balance = usage(access);
        names = request("GET", "models", {}, {.access = access}).get<QStringList>("services");
    }
    // Checked for both branches, so that one account's catalog is never returned for another.
    require(catalog.rights.accountId == owner);
    catalog.services = offered(names, catalog.rights);
    return catalog;
}
