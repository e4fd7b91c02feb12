#pragma once

#include "Platform/Gate.h"
#include "Providers/Cloud/CloudAction.h"
#include "Providers/Cloud/CloudClient.h"
#include "Providers/Cloud/CloudFlow.h"
#include "Providers/Cloud/CloudProfile.h"

// Where the token lies that signs this computer in again. Either operation may fail, with `CloudFailure::Storage`.
class CloudCredentials {
public:
    virtual ~CloudCredentials() = default;
    virtual std::optional<QString> load() = 0;
    virtual void replace(const std::optional<QString> &token) = 0; // nothing: forgets it
};

// This computer's sign-in to the hosted service: it alone holds the tokens. Made with `std::make_shared`.
// Any thread may use it. Actions wait for each other, and one that has begun is brought to its end even when whoever asked for it is
// stopped, since codes and tokens work only once. Generations and other work only take their token in between.
class CloudSession : public std::enable_shared_from_this<CloudSession> {
public:
    struct Action {
        struct Login { // asks for a code
            QString address;
        };
        struct Verify {
            QString code;
        };
        struct Check { // whether the handle is free
            QString handle;
        };
        struct Claim {
            QString handle;
        };
        struct Rename {
            QString name; // empty: none
        };
        struct Manage {
            CloudAction action;
        };
        struct Work {
            CloudWork work;
        };
        struct SignOutOthers {
            QString code;
        };
        struct Resume { }; // takes up the sign-in that is kept
        struct Confirm { };
        struct Reload { };
        struct SignOut { };
        struct Devices { };
        struct RequestSignOutOthers { };
        std::variant<Login, Verify, Check, Claim, Rename, Manage, Work, SignOutOthers, Resume, Confirm, Reload, SignOut, Devices,
            RequestSignOutOthers>
            what;
    };

    struct Result {
        struct Devices {
            QList<CloudDevice> items;
            bool more = false; // than are listed
            bool operator==(const Devices &) const = default;
        };
        struct EmailChallenge { // the address is to be confirmed first
            QString reference;
            bool paused = false; // nobody new is taken at the moment
            bool operator==(const EmailChallenge &) const = default;
        };
        struct RecoveryCode {
            QString code;
            bool operator==(const RecoveryCode &) const = default;
        };
        struct Challenge {
            QString reference;
            bool operator==(const Challenge &) const = default;
        };
        struct Availability {
            bool isFree = false;
            bool operator==(const Availability &) const = default;
        };
        struct SignedOutOthers {
            qint64 count = 0;
            bool operator==(const SignedOutOthers &) const = default;
        };
        struct EmailConfirmed { // and a new code is to be asked for
            bool operator==(const EmailConfirmed &) const = default;
        };
        std::variant<CloudStep, Devices, CloudOutcome, EmailChallenge, CloudPrompt, CloudExit, RecoveryCode, Challenge, Availability,
            SignedOutOthers, EmailConfirmed>
            what;
        bool operator==(const Result &) const = default;
    };

    // The session of the running program, with the service at `CloudValues::chosenAddress`. Throws `Unavailable` without an address, and
    // for programs that aren't the application.
    static std::shared_ptr<CloudSession> ofThisProgram(std::shared_ptr<CloudCredentials> credentials, const QUuid &installation);

    CloudSession(
        const CloudClient &client, std::shared_ptr<CloudCredentials> credentials, const QString &installation, const QString &version);

    // Throws `CloudFailure`, or `Cancelled`.
    Result perform(const Action &action);

    // For the end of the program: waits while a token is being exchanged, since the sign-in would be lost with the next one.
    void finishExchange(BootClock::duration patience);

    static bool validHandle(const QString &handle);

    const QUrl &address() const { return client_.address(); }
    CloudClient::Service service() const { return client_.service(); }
    bool privateMembership() const { return client_.privateMembership(); }
    quint16 sandboxPort() const { return privateMembership() ? 0 : client_.address().port(); }
    // Until when the account can be restored that is about to be deleted, as the service wrote it.
    std::optional<QString> restorationDeadline() const;

private:
    struct Pair {
        QString access, refresh;
        BootClock::duration delay{}; // after which it is to be refreshed
    };
    struct Pending { // a code that was sent
        QString email; // empty when it approves signing out the other devices
        QString reference;
        bool enrollment = false;
    };
    struct Permit {
        QString owner, access;
    };

    template <class Work>
    std::invoke_result_t<Work> inTurn(Work work);
    CloudOutcome work(const CloudWork &work);

    // All below is called in turn.
    Permit permit();
    Result run(const Action &action);
    Result run(const Action::Login &login);
    Result run(const Action::Verify &verify);
    Result run(const Action::Check &check);
    Result run(const Action::Claim &claim);
    Result run(const Action::Rename &rename);
    Result run(const Action::Manage &manage);
    Result run(const Action::Work &work);
    Result run(const Action::SignOutOthers &signOutOthers);
    Result run(const Action::Resume &);
    Result run(const Action::Confirm &);
    Result run(const Action::Reload &);
    Result run(const Action::SignOut &);
    Result run(const Action::Devices &);
    Result run(const Action::RequestSignOutOthers &);

    const QString &signedIn(); // the access token, fresh
    bool isDue() const { return BootClock::now() >= refreshAt_; }
    Pair pairOf(const CloudReply &reply) const;
    void forget();
    void clear();
    void rotate(const QString &token);
    void install(const Pair &pair);
    Result open(const Pair &pair, bool linked);
    Result accept(const CloudReply &decision, const Pair &pair);
    Result member(const CloudReply &profile);
    Result profile();
    void setRestorationDeadline(const std::optional<QString> &deadline);

    const CloudClient client_;
    const std::shared_ptr<CloudCredentials> credentials_;
    const Json device_;
    SerialGate gate_;
    std::optional<Pair> pair_;
    BootClock::time_point refreshAt_ = BootClock::now();
    CloudStep decision_;
    QString confirmation_;
    CloudFlow flow_;
    std::optional<Pending> challenge_;
    mutable std::mutex mutex_; // guards what follows
    std::optional<QString> restorationDeadline_;
    bool isExchanging_ = false;
    std::condition_variable_any exchanged_;
};
