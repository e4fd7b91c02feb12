#pragma once

#include <QtGlobal>
#include <exception>

// Why the hosted service, or its client, didn't do what was asked. It has no sentence for people: what they are told depends on where
// they asked.
class CloudFailure : public std::exception {
public:
    enum class Reason {
        RateLimited, // to be asked again after `seconds`
        UsageUnavailable, // the plan or the week's allowance doesn't cover it
        MissingResult,
        Unavailable, // nobody answered, or the service is out of order
        InvalidResponse,
        Expired, // the sign-in, or what was being proved, holds no more
        WrongCode,
        HandleTaken,
        InvalidHandle,
        UncertainChange, // it may have been made; the session was ended, so that the account is read afresh
        InvalidRecovery,
        Unlinked, // the provider's identity belongs to no account
        Conflict,
        CheckoutPending,
        NeedsEmail,
        ProfilePending, // signed in, but the profile couldn't be read yet
        Restricted,
        Storage, // where the sign-in is kept
        Busy,
        Rejected,
        LocalSignOut, // the service doesn't know of it
    };
    using enum Reason;

    CloudFailure(Reason reason, qint64 seconds = 0) : reason(reason), seconds(seconds) { }
    const char *what() const noexcept override { return "Pellar Cloud couldn't do this."; }
    bool operator==(const CloudFailure &other) const { return reason == other.reason && seconds == other.seconds; }

    Reason reason;
    qint64 seconds;
};
