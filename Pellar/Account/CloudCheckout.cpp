/*
 * Keeps the number of a plan's checkout in a small file and derives from the plan's status what
 * the billing buttons offer. monthlyRequest() writes the bare number, and visit() has
 * markCheckoutPending() put the mark before it just before the page opens. updateMonthlyReceipt()
 * later compares the file with the status the service reports: it deletes the file or lets the
 * checkout be resumed. The mark is what tells a checkout that was left from one whose page never
 * opened.
 */
#include "Account/CloudStudio.h"
#include "Platform/Files.h"
#include "Platform/Trouble.h"
#include "Providers/Cloud/CloudClient.h"
#include "Providers/Cloud/CloudValues.h"

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>

static const QString pendingMark = "pending:"; // before the number of a checkout whose page was opened

// Text that is no number, with or without the mark, gives a null QUuid.
static QUuid numberIn(const QString &receipt)
{
    return QUuid(receipt.startsWith(pendingMark) ? receipt.mid(pendingMark.size()) : receipt);
}

QUuid CloudStudio::monthlyRequest()
{
    const QString file = monthlyReceipt();
    if (file.isEmpty())
        throw CloudFailure(CloudFailure::Storage);
    // A kept number is used again, marked or not, so a repeated order carries the same one. A file
    // that holds no number stops the order instead of being overwritten.
    if (const std::optional<QString> kept = Files::readText(file)) {
        const QUuid number = numberIn(*kept);
        return number.isNull() ? throw CloudFailure(CloudFailure::Storage) : number;
    }
    if (status() == Status::Pending) // it was begun elsewhere
        throw CloudFailure(CloudFailure::Conflict);
    const QUuid number = QUuid::createUuid();
    Files::makeFolder(QFileInfo(file).path());
    Files::write(file, CloudClient::text(number).toUtf8());
    return number;
}

// Text that already has the mark doesn't parse as a QUuid, so a second call changes nothing.
void CloudStudio::markCheckoutPending() const
{
    const QString kept = Files::textIfReadable(monthlyReceipt()).value_or("");
    if (!QUuid(kept).isNull())
        troubleWith([&] { Files::write(monthlyReceipt(), (pendingMark + kept).toUtf8()); });
}

void CloudStudio::updateMonthlyReceipt(Status status)
{
    const QString file = monthlyReceipt();
    const auto kept = [&] { return Files::textIfReadable(file).value_or(""); };
    bool canResume = false;
    switch (status) {
    case Status::Active:
    case Status::Ending:
    case Status::PastDue:
    case Status::Reviewing:
        QFile::remove(file);
        break;
    case Status::None:
    case Status::Ended: // the checkout was left; one whose page was never opened still has its number
        if (kept().startsWith(pendingMark))
            QFile::remove(file);
        break;
    case Status::Pending:
        // The file is read after the marking; a number in either form means that the checkout was
        // begun here.
        markCheckoutPending();
        canResume = !numberIn(kept()).isNull();
        break;
    }
    set_canResumeCheckout(canResume);
}

QString CloudStudio::monthlyAction(bool customer) const
{
    // status() has a value only if the catalog and its subscription exist, which the dereferences
    // here rely on.
    if (!status() || (customer && !catalog()->balance.subscription->checkoutEnabled.value_or(false)))
        return {};
    const QString price = customer ? " · $50/month" : " · $10/month";
    if (status() == Status::None)
        return "Subscribe" + price;
    if (status() == Status::Ended)
        return "Resubscribe" + price;
    return status() == Status::Pending && canResumeCheckout() ? "Continue checkout" : "";
}

bool CloudStudio::showsPortal(bool customer) const
{
    if (!status())
        return false;
    if (customer)
        return catalog()->balance.subscription->portalEnabled.value_or(false);
    return QList{Status::Active, Status::Ending, Status::PastDue, Status::Ended}.contains(*status());
}

bool CloudStudio::selectsUse() const
{
    return status() && status() != Status::Pending && catalog()->balance.subscription->selectUse.value_or(false);
}

static QString hash(const QString &text)
{
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex();
}

void CloudStudio::visit(const CloudOutcome::Browser &page, const CloudWork &work)
{
    const auto *portal = std::get_if<CloudWork::Portal>(&work.what);
    const bool isCheckout = std::holds_alternative<CloudWork::Checkout>(work.what);
    // The page must fit the work: a checkout needs a page with a checkout hint, a portal one
    // without. Work that is neither is refused too.
    if (isCheckout != page.checkout.has_value() || isCheckout == (portal != nullptr))
        throw CloudFailure(CloudFailure::InvalidResponse);
    const QString hint = isCheckout ? *page.checkout : hash(CloudClient::text(portal->id).toLower()).left(32);
    if (isCheckout)
        markCheckoutPending();
    // The earlier visit is dropped first, so a page that doesn't open leaves none behind.
    billingVisit.reset();
    if (!openBilling(page.url))
        throw CloudFailure(CloudFailure::Unavailable);
    billingVisit = BillingVisit{.returnHint = hash(CloudValues::known().returnMark + hint),
        .started = BootClock::now(),
        .before = catalog() ? catalog()->balance.subscription : std::nullopt,
        .isCheckout = isCheckout};
}
