/*
 * Starts the purchase of the plan and follows what becomes of it by reading the catalog
 * repeatedly. subscribe submits a checkout; once a payment page was opened, the studio's
 * billingVisit describes it, and checkBilling compares the plan in it with the one the service now
 * reports. watch does the waiting and reading, and billing_ holds one watch at a time. The
 * readings don't set busy, so the user can go on meanwhile.
 */
#include "Account/CloudAccount.h"
#include "Platform/Trouble.h"
#include "Providers/Cloud/CloudValues.h"

using namespace std::chrono_literals;
using Status = CloudStudio::Status;
using Subscription = CloudCatalog::Balance::Subscription;

// The plan that the account has, where the service names it for the account that is signed in.
static const Subscription *subscriptionOf(const CloudAccount &account)
{
    // Null while no catalog is there, when it belongs to another account, or when it names no
    // subscription. The pointer leads into the catalog, which each reading may replace, so callers
    // ask anew instead of keeping it.
    const std::optional<CloudCatalog> &catalog = account.studio()->catalog();
    const bool isOwn = catalog && account.profile() && catalog->rights.accountId == account.profile()->accountId;
    return isOwn && catalog->balance.subscription ? &*catalog->balance.subscription : nullptr;
}

void CloudAccount::subscribe(bool acceptedMonthlyTerms, const QString &purchaseUse, bool confirmedLocation)
{
    if (!signedIn() || busy() || (acceptedMonthlyTerms && !confirmedLocation))
        return;
    std::optional<CloudPurchaseUse> use = valueNamed<CloudPurchaseUse>(purchaseUse);
    if (customer()) {
        const Subscription *const plan = subscriptionOf(*this);
        const bool isPending = plan && plan->status == Status::Pending;
        if (isPending)
            use = plan->purchaseUse; // as it was said when the checkout began
        // The purpose must be given exactly when the plan asks for it: one that is missing and one
        // that wasn't asked for both stop here. Fields that the service left out count as false.
        if (!acceptedMonthlyTerms || !plan || !plan->checkoutEnabled.value_or(false) || use.has_value() != plan->selectUse.value_or(false))
            return;
        // A pending checkout may go on only if the studio can resume it. Otherwise a new one needs
        // a plan that is None or Ended, so nobody subscribes twice.
        if (isPending ? !studio()->canResumeCheckout() : plan->status != Status::None && plan->status != Status::Ended)
            return;
    }
    QUuid request;
    // Getting the request's id can fail, and without it no checkout is submitted. The user is told
    // in the studio instead.
    try {
        request = studio()->monthlyRequest();
    } catch (const std::exception &error) {
        const auto *failure = dynamic_cast<const CloudFailure *>(&error);
        return studio()->tell(failure && failure->reason == CloudFailure::Conflict
                ? CloudStudio::checkoutElsewhere
                : "Couldn’t access the saved checkout request. Refresh to check your subscription.");
    }
    submit({Action::Work{{CloudWork::Checkout{CloudPlan::Monthly, request, acceptedMonthlyTerms, use, confirmedLocation}}}});
}

bool CloudAccount::continueMembership(const QString &address)
{
    const auto &visit = studio()->billingVisit;
    // The address must match as a whole, including the hint of the last visit. isHosted comes
    // first because it also makes sure that there is a session. checkBilling then forgets the
    // visit, so the same address is refused a second time.
    if (!isHosted() || !signedIn() || !visit || !visit->isFresh() ||
        address != session_->address().toString() + "/billing/return#" + visit->returnHint)
        return false;
    checkBilling(BillingTrigger::Browser);
    return true;
}

QList<std::chrono::seconds> CloudAccount::billingIntervals(bool background)
{
    // Both lists end shortly before half an hour: 160 seconds and 27 minutes make 29:40 in the
    // background, 29 seconds and 29 minutes make 29:29 otherwise.
    return background ? QList<std::chrono::seconds>{10s, 15s, 30s, 45s, 60s} + QList<std::chrono::seconds>(27, 60s)
                      : QList<std::chrono::seconds>{0s, 2s, 4s, 8s, 15s} + QList<std::chrono::seconds>(29, 60s);
}

// Reads the catalog again and again while it is open what becomes of a payment. Both are asked on the main thread: `isOpen` before each
// reading, `isWanted` after it.
void CloudAccount::watch(bool background, const std::function<bool()> &isOpen, const std::function<bool()> &isWanted)
{
    // If the account is gone, the answer is no and the watch ends.
    const auto ask = [self = QPointer(this)](
                         const std::function<bool()> &question) { return MainThread::get([=] { return self && question(); }); };
    billing_ = Errand(
        [=, worker = worker()] {
            for (const std::chrono::seconds wait : billingIntervals(background)) {
                sleepFor(wait);
                if (!ask(isOpen))
                    return;
                try {
                    worker.refresh();
                } catch (const CloudFailure &failure) {
                    // These two end the watch and reach report, since the sign-in itself is in
                    // question. After another failure, such as a lost connection, the next
                    // interval tries again.
                    if (failure.reason == CloudFailure::Expired || failure.reason == CloudFailure::Storage)
                        throw;
                    continue;
                }
                if (!ask(isWanted))
                    return;
            }
        },
        [this](std::future<void> done) {
            try {
                done.get();
            } catch (const CloudFailure &failure) {
                // Reported as a refresh, so that report treats it neither as an answer to a
                // challenge nor as a sign-out.
                report(failure, {Action::Work{{CloudWork::Refresh()}}});
            } catch (const Cancelled &) {
            }
        });
}

void CloudAccount::checkBilling(BillingTrigger trigger)
{
    auto &kept = studio()->billingVisit;
    if (!kept || !signedIn() || !kept->isFresh())
        return kept.reset();
    // A copy, because the kept visit may be reset on the next lines while the questions below
    // still need it.
    const CloudStudio::BillingVisit visit = *kept;
    // A visit to the portal that hasn't come back through the browser is kept even after a change
    // was seen, so its return address still works.
    const bool keepsVisit = trigger != BillingTrigger::Browser && !visit.isCheckout;
    if (trigger == BillingTrigger::Browser)
        kept.reset();
    const auto isOpen = [this, visit] { return signedIn() && page() == Page::Account && visit.isFresh(); };
    const auto isWanted = [this, visit, keepsVisit] {
        const Subscription *const now = subscriptionOf(*this);
        if (!now || now->status == Status::Reviewing)
            return true;
        const bool wasEnded = visit.before && visit.before->status == Status::Ended;
        // A checkout isn't through yet in these states. Ended counts among them only if the plan
        // had ended before: from Ended to Ended goes on waiting, from Active to Ended is a change.
        if (visit.isCheckout &&
            (now->status == Status::None || now->status == Status::Pending || (now->status == Status::Ended && wasEnded)))
            return true;
        // Back from the browser with an unchanged plan, one reading is enough, unless a payment is
        // past due and may still arrive.
        if (visit.before == *now) // nothing has changed yet
            return keepsVisit || now->status == Status::PastDue;
        if (!keepsVisit)
            studio()->billingVisit.reset();
        return false;
    };
    watch(trigger == BillingTrigger::Background, isOpen, isWanted);
}

// A checkout that an earlier run of the program began is followed to its end, too.
void CloudAccount::resumePendingMembership()
{
    // Asked before and after each reading. A newly opened payment page sets billingVisit, which
    // ends this watch in favor of the one for that visit.
    const auto isPending = [this] {
        const Subscription *const plan = subscriptionOf(*this);
        return customer() && signedIn() && !studio()->billingVisit && plan &&
            (plan->status == Status::Pending || plan->status == Status::Reviewing);
    };
    if (isPending())
        watch(true, isPending, isPending);
}
