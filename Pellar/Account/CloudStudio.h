#pragma once

#include "Platform/Observed.h"
#include "Platform/Settable.h"
#include "Platform/Wait.h"
#include "Providers/Cloud/CloudFailure.h"
#include "Providers/Cloud/CloudWork.h"

#include <QQuickItem>

// What the cloud page shows of an account: its plan, what is left of the week's allowance, and a request with which the hosted models can
// be tried. Two small files outlast the program: the receipt of a request that may have been paid for though its answer is missing, and
// that of a checkout, which so is never begun twice.
class CloudStudio : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the account has it")

public:
    enum class Section { Models, Account };
    Q_ENUM(Section)
    using Status = CloudCatalog::Balance::Subscription::Status;

private:
    SETTABLE(CloudStudio::Section, section)
    OPTIONAL_OBSERVED(CloudCatalog, catalog)
    Q_PROPERTY(QString usage READ usage NOTIFY catalogChanged) // of this week's allowance, in a sentence
    Q_PROPERTY(QString warning READ warning NOTIFY catalogChanged) // when little of it is left
    Q_PROPERTY(QString plan READ plan NOTIFY catalogChanged) // how it stands with the plan, in a sentence
    Q_PROPERTY(bool selectsUse READ selectsUse NOTIFY catalogChanged) // the user says what the plan is for before paying
    OBSERVED(bool, canResumeCheckout) // the one that is pending was begun on this computer
    OBSERVED(QString, order) // the number of a checkout for which there is no page
    OBSERVED(QString, error) // what went wrong last; empty when nothing did

    // The request
    Q_PROPERTY(QStringList services READ services NOTIFY catalogChanged)
    Q_PROPERTY(QString service READ service WRITE choose NOTIFY serviceChanged)
    SETTABLE(QString, prompt)
    SETTABLE(bool, sample) // the service's own document goes with it
    OBSERVED(QString, attachment) // the name of the text file that goes with it
    Q_PROPERTY(bool canGenerate READ canGenerate NOTIFY inputChanged)
    OBSERVED(bool, generating)

    // … and what came of it
    OPTIONAL_OBSERVED(QUuid, pending) // the request of which nobody knows yet how it ended
    OBSERVED(QString, text)
    OBSERVED(QByteArray, image) // a PNG
    Q_PROPERTY(QString imageAddress READ imageAddress NOTIFY imageChanged)
    OBSERVED(QString, expires) // until when the service keeps it
    OBSERVED(bool, removed)

public:
    // Without an owner and a port there are no receipts. `root` is the program's data folder.
    CloudStudio(const std::optional<QString> &owner, std::optional<quint16> port, const QString &root);

    // A page of the payment service that the user was sent to.
    struct BillingVisit {
        QString returnHint; // what proves that the page leads back
        BootClock::time_point started;
        std::optional<CloudCatalog::Balance::Subscription> before;
        bool isCheckout;

        bool isFresh() const { return BootClock::now() - started < std::chrono::minutes(30); }
    };
    std::optional<BillingVisit> billingVisit;
    std::function<bool(const QUrl &)> openBilling;

    // Of readings of the catalog that overlap, the one that began last counts.
    int beginReading() { return ++readings_; }
    void install(const CloudCatalog &catalog, int reading);
    std::optional<Status> status() const; // of the plan
    // Why a checkout that is pending can't go on here.
    inline static const QString checkoutElsewhere =
        "Checkout is pending. Finish it where you started, then refresh here. If it expires, refresh to start again.";

    void tell(const QString &error) { set_error(error); }
    // Says what kept this work from being done.
    void explain(const CloudFailure &failure, const CloudWork &work);

    // Opens the receipt of a request. Fails when another is still open, or nothing can be written.
    void begin(const QUuid &request);
    void forgetReceipt(const QUuid &request);
    // Closes it when the outcome says how the request ended. That of a picture stays until the picture is here.
    void settle(const CloudOutcome &outcome);
    void closeReceipt();
    // Whether an agent has got the picture that was made last. One that hasn't come is outstanding again: it is paid for.
    void noteFetch(bool isHere);
    // The service knows nothing of the request that is pending.
    void settleMissing();
    // Shows what came of the work. Fails when a page can't be opened.
    void take(const CloudOutcome &outcome, const CloudWork &work);

    // The number under which the plan is ordered: the same until the service has settled it.
    QUuid monthlyRequest();
    void markCheckoutPending() const;
    // What the button says with which the plan is ordered; empty when there is none. `customer` is for real money.
    Q_INVOKABLE QString monthlyAction(bool customer) const;
    Q_INVOKABLE bool showsPortal(bool customer) const;

    CloudInput input() const;
    bool canGenerate() const;
    // Ready for a new request, which takes the attachment with it.
    CloudInput beginGenerating();
    void endGenerating() { set_generating(false); }
    void showProgress(const QString &text);
    void clearOutput();
    // The picture that was made and isn't here yet.
    std::optional<QString> missingImage() const;

    // Lets the user choose a text file, or drops the one that was chosen.
    Q_INVOKABLE void chooseText(QQuickItem *view);
    void attach(const QString &file);
    Q_INVOKABLE void saveImage(QQuickItem *view);
    void saveImageAs(const QString &file);
    std::optional<QString> output() const; // the file with the picture, at the service

    Q_SIGNAL void serviceChanged();
    Q_SIGNAL void inputChanged();

private:
    QString usage() const;
    QString warning() const;
    QString plan() const;
    bool selectsUse() const;
    QStringList services() const;
    QString service() const { return nameOf(selection_); }
    void choose(const QString &service);
    QString imageAddress() const;
    void visit(const CloudOutcome::Browser &page, const CloudWork &work);
    void updateMonthlyReceipt(Status status);
    QString monthlyReceipt() const { return receipt_.isEmpty() ? QString() : receipt_ + ".monthly"; }

    const QString receipt_; // a file
    CloudService selection_ = CloudService::Intelligence;
    QByteArray document_; // the attachment
    QUuid begun_; // the request that has a receipt and is still under way
    QUuid unfetched_; // the one whose picture was made, and isn't here yet
    std::optional<CloudJob> job_; // the last one
    int readings_ = 0, installed_ = 0;
};
