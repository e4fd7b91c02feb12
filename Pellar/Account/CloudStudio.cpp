/*
 * Holds what the cloud page shows and follows a request from its receipt to its result. begin()
 * writes the number to the receipt file and keeps it in begun_. settle() moves it to pending when
 * the end is unknown, to unfetched_ when a picture was made, or forgets it. closeReceipt() deletes
 * the file only when begun_ and pending are both empty. install() brings in the catalog, from
 * which the texts on plan and usage are made, while take() and explain() show how work ended.
 */
#include "Account/CloudStudio.h"

#include "Kit/Links.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"
#include "Providers/Cloud/CloudValues.h"

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>
#include <QUrl>

// Each pair of port and owner has its own file. Port 7000 and owner "abc" give the key "7000/abc",
// whose hash makes a name of 64 hex digits whatever the owner contains. An empty path means that
// no receipts are kept.
static QString receiptFile(const std::optional<QString> &owner, std::optional<quint16> port, const QString &root)
{
    if (!owner || !port)
        return {};
    const QByteArray key = (QString::number(*port) + '/' + *owner).toUtf8();
    return root + "/cloud-receipts/" + QCryptographicHash::hash(key, QCryptographicHash::Sha256).toHex();
}

CloudStudio::CloudStudio(const std::optional<QString> &owner, std::optional<quint16> port, const QString &root) :
    openBilling([](const QUrl &page) {
        Links::open(page.toString(QUrl::FullyEncoded));
        return true;
    }),
    receipt_(receiptFile(owner, port, root))
{
    // A receipt left by an earlier run becomes the pending request, which keeps canGenerate()
    // false until it is settled. A missing or unreadable file gives a null number.
    const QUuid kept(receipt_.isEmpty() ? QString() : Files::textIfReadable(receipt_).value_or(""));
    if (!kept.isNull())
        pending_ = kept;
    // canGenerate() depends on these values, and its property is announced by inputChanged alone.
    for (const auto signal : {&CloudStudio::catalogChanged, &CloudStudio::serviceChanged, &CloudStudio::promptChanged,
             &CloudStudio::sampleChanged, &CloudStudio::attachmentChanged, &CloudStudio::generatingChanged, &CloudStudio::pendingChanged})
        connect(this, signal, this, &CloudStudio::inputChanged);
}

void CloudStudio::install(const CloudCatalog &catalog, int reading)
{
    // If readings 1 and 2 overlap and 2 is installed first, installed_ is 2 and the late 1 is
    // dropped.
    if (reading < installed_)
        return;
    installed_ = reading;
    if (catalog.active())
        set_order({});
    // This precedes set_catalog() because plan() reads canResumeCheckout() but is announced by
    // catalogChanged: the other way round, the page could show the old sentence.
    if (catalog.balance.subscription)
        updateMonthlyReceipt(catalog.balance.subscription->status);
    set_catalog(catalog);
    // With no services at all, value(0) gives the enum's zero value instead of failing.
    if (!catalog.services.contains(selection_))
        choose(nameOf(catalog.services.value(0)));
}

std::optional<CloudStudio::Status> CloudStudio::status() const
{
    return catalog() && catalog()->balance.subscription ? std::optional(catalog()->balance.subscription->status) : std::nullopt;
}

static QString day(qint64 seconds)
{
    return Text::partsOfTime(QDateTime::fromSecsSinceEpoch(seconds), "yMMMMd");
}

QString CloudStudio::usage() const
{
    if (!catalog() || !catalog()->active())
        return {};
    const CloudCatalog::Balance &balance = catalog()->balance;
    return QString::number(balance.percentUsed) + "% of this week's allowance is used" +
        (balance.pending ? ", and more isn't counted yet" : "") + ". It begins anew on " +
        Text::partsOfTime(QDateTime::fromSecsSinceEpoch(balance.resetsAt), "EEEEMMMMdjmm") + '.';
}

QString CloudStudio::warning() const
{
    const auto warning = catalog() && catalog()->active() ? catalog()->balance.warning() : std::nullopt;
    if (!warning)
        return {};
    switch (*warning) {
    case CloudCatalog::Balance::Warning::Approaching:
        return "Much of this week's allowance is used.";
    case CloudCatalog::Balance::Warning::NearlyUsed:
        return "This week's allowance is nearly used up.";
    case CloudCatalog::Balance::Warning::Exhausted:
        return "This week's allowance is used up.";
    }
    return {};
}

QString CloudStudio::plan() const
{
    if (!status())
        return {};
    const CloudCatalog::Balance::Subscription &subscription = *catalog()->balance.subscription;
    // Zero stands for no date, and the sentence then leaves that part out.
    const QString through = subscription.through ? day(subscription.through) : QString();
    // A missing flag counts as open here, whereas monthlyAction() takes it as closed for a
    // customer.
    const QString closed = subscription.checkoutEnabled.value_or(true) ? "" : " No new plans are sold at the moment.";
    switch (subscription.status) {
    case Status::None:
        return "You have no plan. With one, your agents can use the hosted models." + closed;
    case Status::Pending:
        return canResumeCheckout() ? "A checkout is pending." : checkoutElsewhere;
    case Status::Active:
        return "Your plan is active" + (through.isEmpty() ? "" : ", and renews on " + through) + '.';
    case Status::Ending:
        return "Your plan isn't renewed" + (through.isEmpty() ? "" : ", and ends on " + through) + '.';
    case Status::PastDue:
        return "The last payment failed. Check how you pay to keep your plan.";
    case Status::Ended:
        return "Your plan has ended." + closed;
    case Status::Reviewing:
        return "Your payment is being reviewed.";
    }
    return {};
}

QStringList CloudStudio::services() const
{
    QStringList names;
    for (const CloudService service : catalog() ? catalog()->services : QList<CloudService>())
        names.append(nameOf(service));
    return names;
}

// The receipt of a request

void CloudStudio::begin(const QUuid &request)
{
    // One receipt file serves one request, so a pending one must be settled before the next may
    // overwrite it.
    if (pending())
        throw CloudFailure(CloudFailure::Busy);
    if (!receipt_.isEmpty()) {
        const QString trouble = troubleWith([&] {
            Files::makeFolder(QFileInfo(receipt_).path());
            Files::write(receipt_, request.toString(QUuid::WithoutBraces).toUpper().toUtf8());
        });
        if (!trouble.isEmpty())
            throw CloudFailure(CloudFailure::Unavailable);
    }
    // Set only after the receipt is written: a failed write leaves the studio as it was.
    begun_ = request;
}

void CloudStudio::forgetReceipt(const QUuid &request)
{
    // A request that is neither under way nor pending must not delete the receipt of another.
    if (begun_ != request && pending() != request)
        return;
    begun_ = {};
    set_pending({});
    closeReceipt();
}

void CloudStudio::closeReceipt()
{
    if (!receipt_.isEmpty() && begun_.isNull() && !pending()) // not that of the next request
        QFile::remove(receipt_);
}

void CloudStudio::noteFetch(bool isHere)
{
    if (unfetched_.isNull())
        return;
    // The picture becomes the pending request only if no other is open. unfetched_ is kept, so
    // that a later successful fetch can still clear both.
    if (!isHere && begun_.isNull() && !pending())
        set_pending(unfetched_);
    if (!isHere)
        return;
    if (pending() == unfetched_)
        set_pending({});
    unfetched_ = {};
    closeReceipt();
}

void CloudStudio::settle(const CloudOutcome &outcome)
{
    const auto *result = std::get_if<CloudOutcome::Result>(&outcome.what);
    const auto *pending = std::get_if<CloudOutcome::Pending>(&outcome.what);
    const QUuid request = result ? QUuid(result->job.id) : pending ? pending->id : QUuid();
    // Outcomes of other requests, and those without a number, leave the receipt alone.
    if (request.isNull() || (begun_ != request && this->pending() != request))
        return;
    // The job has ended and there is no file to fetch, so nothing is outstanding.
    if (result && !result->job.pending() && !result->job.output)
        return forgetReceipt(request);
    // A picture exists but isn't here. The page is free for a new request, yet the receipt file
    // stays, so that a restart would find the number and make it pending again.
    if (result && !result->job.pending()) {
        begun_ = {};
        unfetched_ = request;
        return set_pending({});
    }
    // The end is still unknown: the number goes from begun_ to pending, and old output is cleared
    // away.
    clearOutput();
    begun_ = {};
    set_pending(request);
}

void CloudStudio::settleMissing()
{
    if (!pending())
        return;
    // Without a catalog, or while usage is still being counted, the request may yet turn up, so
    // its receipt is kept.
    if (!catalog() || catalog()->balance.pending)
        return set_error("No receipt yet. Check again before starting another request.");
    forgetReceipt(*pending());
    set_error("No receipt or pending usage was found. Nothing was resent.");
}

void CloudStudio::take(const CloudOutcome &outcome, const CloudWork &work)
{
    // This comes first because settle() may clear the output, job_ included, which is filled again
    // below, and because visit() may throw.
    settle(outcome);
    if (const auto *checkout = std::get_if<CloudOutcome::Checkout>(&outcome.what)) {
        set_order(checkout->id);
    } else if (const auto *page = std::get_if<CloudOutcome::Browser>(&outcome.what)) {
        visit(*page, work);
    } else if (const auto *result = std::get_if<CloudOutcome::Result>(&outcome.what)) {
        if (job_ && job_->id != result->job.id)
            clearOutput(); // of an earlier request
        job_ = result->job;
        if (!result->text.isEmpty())
            set_text(result->text);
        if (result->job.state == CloudJob::State::Released)
            set_text({});
        // There is neither a text nor a file, so nothing is left to show or to fetch.
        if (result->job.state == CloudJob::State::Completed && !result->job.output && result->text.isEmpty())
            set_error("The answer broke off, and can't be fetched again. It counts as used.");
    } else if (const auto *image = std::get_if<CloudOutcome::Image>(&outcome.what)) {
        set_image(image->data);
        set_expires(Text::dateAndTime(QDateTime::fromSecsSinceEpoch(image->expires)));
        // Deletes the receipt that settle() left for the picture, unless a newer request has taken
        // over the file.
        closeReceipt();
    } else if (std::holds_alternative<CloudOutcome::Removed>(outcome.what)) {
        set_image({});
        set_expires({});
        set_removed(true);
    }
}

void CloudStudio::explain(const CloudFailure &failure, const CloudWork &work)
{
    const bool isCheckout = std::holds_alternative<CloudWork::Checkout>(work.what);
    switch (failure.reason) {
    case CloudFailure::RateLimited:
        return set_error("Please wait " + QString::number(failure.seconds) + " seconds before trying again.");
    case CloudFailure::UsageUnavailable:
        return set_error("This request is unavailable. Refresh to check your weekly usage.");
    // With a request pending, it is the receipt that wasn't found, and it stays open. Otherwise
    // the picture's file is gone, and its receipt has no more use.
    case CloudFailure::MissingResult:
        if (pending())
            return set_error("No receipt yet. Check again before starting another request.");
        set_image({});
        set_removed(true);
        closeReceipt();
        return set_error("This file expired or was removed.");
    case CloudFailure::Conflict:
        return set_error(std::holds_alternative<CloudWork::Refresh>(work.what)
                ? "Your plan is still updating. Refresh again in a moment."
                : "The request conflicts with an earlier operation. Check the current usage.");
    case CloudFailure::Restricted:
        // Without a catalog there is no status either, so the plan, the usage and canGenerate()
        // all fall back to empty or false.
        set_catalog({});
        clearOutput();
        // The condition is isCheckout; the first part only names the address, which may be empty
        // and is then left out of the message.
        if (const QString &support = CloudValues::known().supportMail; isCheckout)
            return set_error("Checkout is unavailable for this account or location." +
                (support.isEmpty() ? "" : " Contact " + support + " before paying."));
        return set_error("Cloud access is restricted.");
    default:
        return set_error(isCheckout ? "Couldn’t confirm checkout. Refresh to check your subscription before continuing."
                                    : "Couldn’t complete the request. Check the connection and refresh.");
    }
}
