#pragma once

#include "Platform/Record.h"

#include <QList>
#include <QStringList>

// One way to sign in to an account.
struct CloudIdentity {
    Q_GADGET
    FIELD(QString, identityId)
    FIELD(QString, provider) // "email" for codes by e-mail
    OPTIONAL_FIELD(QString, email)
public:
    bool operator==(const CloudIdentity &) const = default;
};

// The user's account with the hosted service.
struct CloudProfile {
    Q_GADGET
    FIELD(QString, accountId)
    OPTIONAL_FIELD(QString, displayName)
    OPTIONAL_FIELD(QString, handle)
    FIELD(QList<CloudIdentity>, authenticationMethods)
    OPTIONAL_FIELD(QString, contactEmail)
    FIELD(QString, status)
    FIELD(QStringList, setupRemaining)
public:
    bool isActive() const { return status == "ACTIVE"; }
    bool operator==(const CloudProfile &) const = default;
};

// Where the account stands on this computer.
struct CloudStep {
    enum class Kind {
        SignedOut,
        ConfirmRegistration, // nobody has an account with this address; making one waits for the user's word
        ConfirmRestore, // so does restoring one that is to be deleted
        Member,
    };
    Kind kind = Kind::SignedOut;
    std::optional<CloudProfile> profile{}; // a member's
    bool operator==(const CloudStep &) const = default;
};

// A computer that is signed in. The times are as the service writes them.
struct CloudDevice {
    Q_GADGET
    FIELD(bool, current)
    FIELD(QString, deviceLabel)
    FIELD(QString, lastActivityAt)
    FIELD(QString, expiresAt)
public:
    bool operator==(const CloudDevice &) const = default;
};
