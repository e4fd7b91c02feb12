#pragma once

#include "Account/CloudKeychain.h"
#include "Account/CloudWorker.h"
#include "Platform/Record.h"
#include "Platform/Task.h"
#include "Shared/Connection.h"

#include <QQmlEngine>
#include <QTimer>

// What the user is asked on the way to a change of the account.
struct CloudChallenge {
    Q_GADGET
    FIELD(bool, wantsCode) // that was sent; else the user has one sent first
    FIELD(bool, wantsStatement) // that proves an identity of the sandbox
    FIELD(QString, title)
    FIELD(QString, words)
    FIELD(QString, action)
    FIELD(bool, isDestructive)
    FIELD(bool, isEnrollment) // its code may be a newcomer's
    FIELD(bool, isRecovery) // who leaves it has used up a recovery code
public:
    bool operator==(const CloudChallenge &) const = default;
};

// The user's account with the hosted service: the sign-in, the plan, and the way of agents to the hosted models. `page` is what is to be
// shown of it; what was typed there stays here, and each button has an operation. One at a time is carried out, and `busy` meanwhile;
// what agents and the program itself ask of the service disturbs nobody.
class CloudAccount : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    enum class Page {
        Unavailable,
        Email,
        Verify,
        Register, // whether an account is to be made
        Restore, // … or one restored that is to be deleted
        Handle,
        Account,
        Security, // the code for signing out the other devices
        Reconnect, // somebody is signed in, but the service hasn't said yet who
        Locked, // the keyring
        // The account's management
        Methods,
        SignInAddress,
        ContactAddress,
        Issue, // a recovery code
        Saved, // the new one
        Recovery,
        Challenge,
        Deletion,
        ImmediateDeletion,
        Interrupted,
    };
    Q_ENUM(Page)
    using Action = CloudSession::Action;

private:
    OBSERVED(CloudAccount::Page, page)
    OBSERVED(bool, busy)
    OBSERVED(QString, message) // the last confirmation
    OBSERVED(QString, problem)
    OPTIONAL_OBSERVED(CloudProfile, profile)
    Q_PROPERTY(bool signedIn READ signedIn NOTIFY profileChanged)
    Q_PROPERTY(QString loginAddress READ loginAddress NOTIFY profileChanged)
    Q_PROPERTY(CloudStudio *studio READ studio NOTIFY studioChanged)
    OBSERVED(QString, checked) // the handle that was free when it was last asked about
    OBSERVED(QString, restoreBy) // until when the account can be restored
    OBSERVED(QString, reference) // names the code that was sent; in the sandbox the user needs it
    OBSERVED(QString, issuedCode) // for recovering the account
    OBSERVED(CloudChallenge, challenge)
    OBSERVED(bool, enrollmentCode) // the code that was sent confirms a newcomer's address
    OPTIONAL_OBSERVED(QList<CloudDevice>, devices) // that are signed in
    OBSERVED(bool, hasMoreDevices) // than are listed

    // As typed
    SETTABLE(QString, email)
    SETTABLE(QString, code)
    SETTABLE(QString, handle)
    SETTABLE(QString, name)
    SETTABLE(QString, destination)
    SETTABLE(QString, mailbox)
    SETTABLE(QString, secret)
    SETTABLE(QString, confirmation)

    OBSERVED(bool, cloudEnabled) // agents may use the hosted models
    OBSERVED(int, modelRevision) // counts what changes about the hosted models
    OBSERVED(bool, isReady) // it is known who was signed in when the program started, and with which models
    Q_PROPERTY(bool isOffered READ isOffered CONSTANT)
    Q_PROPERTY(bool customer READ customer NOTIFY sessionChanged)
    Q_PROPERTY(bool hostedPilot READ hostedPilot CONSTANT)
    Q_PROPERTY(bool hasSession READ hasSession NOTIFY sessionChanged)
    Q_PROPERTY(bool isHosted READ isHosted NOTIFY sessionChanged) // by the service itself, not by a sandbox on this computer
    Q_PROPERTY(QString sandboxMail READ sandboxMail CONSTANT)

public:
    // The one of the program.
    static CloudAccount &shared();
    static CloudAccount *create(QQmlEngine *, QJSEngine *);
    explicit CloudAccount(std::shared_ptr<CloudSession> session, std::shared_ptr<const CloudKeychain> keychain = {});
    ~CloudAccount() override;

    CloudStudio *studio() const { return studio_.get(); }

    // Takes up the sign-in that was kept. Once.
    void start();

    // Whether this program has the service at all; without it nothing is shown.
    bool isOffered() const { return session_ || hostedPilot_; }
    bool customer() const { return session_ && session_->service() == CloudClient::Service::Production; } // pays real money
    bool hostedPilot() const { return hostedPilot_; }
    bool hasSession() const { return session_ != nullptr; }
    bool isHosted() const { return session_ && session_->privateMembership(); }
    bool signedIn() const { return profile() && profile()->isActive(); }
    // Whether somebody is signed in, or will be as soon as the service or the keyring answers.
    bool isExpected() const;
    static QString sandboxMail(); // the one domain at which a sandbox takes addresses
    QString loginAddress() const; // empty when nobody signs in by e-mail

    // Starts one action. Passed over while another runs.
    void submit(const Action &action);

    // What the buttons do.
    Q_INVOKABLE void login();
    Q_INVOKABLE void verify(); // also signs out the other devices
    Q_INVOKABLE void cancelChallenge();
    Q_INVOKABLE void confirm() { submit({Action::Confirm()}); }
    Q_INVOKABLE void checkHandle() { submit({Action::Check{handle()}}); }
    Q_INVOKABLE void claimHandle() { submit({Action::Claim{handle()}}); }
    Q_INVOKABLE void rename() { submit({Action::Rename{name().trimmed()}}); }
    Q_INVOKABLE void reload() { submit({Action::Reload()}); }
    Q_INVOKABLE void resume() { submit({Action::Resume()}); }
    Q_INVOKABLE void signOut() { submit({Action::SignOut()}); }
    Q_INVOKABLE void listDevices() { submit({Action::Devices()}); }
    Q_INVOKABLE void requestSignOutOthers() { submit({Action::RequestSignOutOthers()}); }

    Q_INVOKABLE void open(CloudAccount::Page page); // of the account's management
    Q_INVOKABLE void changeAddress();
    Q_INVOKABLE void useProvider(const QString &provider); // to sign in with, or to link
    Q_INVOKABLE void unlink(const QString &provider);
    Q_INVOKABLE void issueCode();
    Q_INVOKABLE void recover();
    Q_INVOKABLE void deleteAccount();
    Q_INVOKABLE void sendCode() { submit({Action::Manage{{CloudAction::Send()}}}); }
    Q_INVOKABLE void answerChallenge();
    Q_INVOKABLE void goBack() { submit({Action::Manage{{CloudAction::Cancel()}}}); }
    // Wipes the codes that were typed, and a new recovery code that is on show.
    Q_INVOKABLE void forgetEntry();
    Q_INVOKABLE void copyReference() const;

    // Whether what was typed can be sent. Views name the properties that it depends on.
    Q_INVOKABLE bool validEmail() const;
    Q_INVOKABLE bool validCode() const;
    Q_INVOKABLE bool validHandle() const { return CloudSession::validHandle(handle()); }
    Q_INVOKABLE bool validName() const;
    Q_INVOKABLE bool validDestination() const; // another one than it is now
    Q_INVOKABLE bool canRecover() const;
    static QString restorationDeadline(const QString &text);
    Q_INVOKABLE static QString lastActive(const QString &time); // empty when it can't be read
    Q_INVOKABLE QString linked(const QString &provider) const; // the address of a linked identity, or "Linked"; else empty
    Q_INVOKABLE bool canUnlink() const { return !loginAddress().isEmpty() && profile()->authenticationMethods.size() > 1; }

    // The plan
    Q_INVOKABLE void subscribe(bool acceptedMonthlyTerms, const QString &purchaseUse, bool confirmedLocation);
    Q_INVOKABLE void openPortal() { submit({Action::Work{{CloudWork::Portal{QUuid::createUuid()}}}}); }
    // The address with which the payment's page leads back. Whether it is that of the page that was opened last.
    bool continueMembership(const QString &address);
    static QList<std::chrono::seconds> billingIntervals(bool background);

    // The models
    Q_INVOKABLE void setCloudEnabled(bool isEnabled);
    Q_INVOKABLE void refresh() { submit({Action::Work{{CloudWork::Refresh()}}}); }
    // Reads the catalog for the program's own sake. Who reads it meanwhile, or waits for it, has it read once more.
    Q_INVOKABLE void look();
    Q_INVOKABLE void generate();
    Q_INVOKABLE void inspect(); // the request that is pending
    Q_INVOKABLE void removeImage();

    // The payments' sandbox, which only the pilot has.
    Q_PROPERTY(bool canChangeSandbox READ canChangeSandbox NOTIFY sandboxChanged)
    bool canChangeSandbox() const { return hostedPilot_ && !busy() && (page() == Page::Email || page() == Page::Unavailable); }
    Q_INVOKABLE void setSandboxEnabled(bool isEnabled);

    Q_SIGNAL void studioChanged();
    Q_SIGNAL void sessionChanged();
    Q_SIGNAL void sandboxChanged();

private:
    enum class BillingTrigger { Browser, Foreground, Background };

    static CloudAccount *configured();
    CloudWorker worker() const { return {studio(), session_, turns_}; }
    void useStudio(const std::optional<QString> &owner);
    void begin(const CloudAction &action, const QString &title);

    void take(const CloudSession::Result &result, const Action &action);
    void take(const CloudStep &step, const Action &action);
    void take(const CloudExit &exit);
    void show(const CloudStep &step);
    void show(const CloudPrompt &prompt);
    void report(const CloudFailure &failure, const Action &action);
    QString sentence(const CloudFailure &failure) const;
    void clearForm();
    bool accepts(const QString &address) const;

    void askAgain();

    void checkBilling(BillingTrigger trigger);
    void resumePendingMembership();
    void watch(bool background, const std::function<bool()> &isOpen, const std::function<bool()> &isWanted);

    QString preference() const;
    void syncModels();
    static CloudOutcome runModel(const QPointer<CloudAccount> &account, const std::shared_ptr<CloudWorker::Turns> &turns,
        const QString &owner, const CloudWork &work);
    CloudWorker workerFor(const QString &owner) const;
    void heed(const CloudFailure &failure, const QString &owner);

    const bool hostedPilot_;
    std::shared_ptr<CloudSession> session_;
    std::shared_ptr<const CloudKeychain> keychain_;
    const std::shared_ptr<CloudWorker::Turns> turns_ = std::make_shared<CloudWorker::Turns>();
    struct Later {
        void operator()(CloudStudio *studio) const { studio->deleteLater(); } // a view may be just reading it
    };
    std::unique_ptr<CloudStudio, Later> studio_;
    Connection connection_;
    QTimer again_;
    bool hasStarted_ = false;
    CloudPrompt::Kind asked_{}; // by the last challenge
    QString operation_; // the title of the change that is under way
    bool isDestructive_ = false;
    Errand submitted_, asking_, looking_, billing_;
    bool isLooking_ = false, looksAgain_ = false;
    QPair<QString, QList<CloudService>> route_; // that agents have now: whose it is, and to what
};
