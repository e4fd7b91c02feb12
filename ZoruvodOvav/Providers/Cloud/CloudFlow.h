#pragma once

#include "Providers/Cloud/CloudAction.h"
#include "Providers/Cloud/CloudClient.h"

// A change of the account that takes several steps: signing in with a provider, recovering the account, a new address, and the user's
// approval by a code before anything is changed. Between the steps it remembers only what the next one needs.
class CloudFlow {
public:
    struct Login { // a sign-in that succeeded
        CloudReply pair;
    };
    struct RecoveryCode {
        QString code;
    };
    struct Reload { }; // the account changed
    struct Back { }; // nothing is pending any more
    using Outcome = std::variant<Login, CloudPrompt, RecoveryCode, CloudExit, Reload, Back>;

    // One step. `access` is empty when nobody is signed in. After a failure the flow stands where the failed step left it: a code or a
    // proof that was used up isn't offered again.
    Outcome advance(const CloudAction &action, const CloudClient &client, const QString &access);

    bool isIdle() const { return std::holds_alternative<Idle>(pending_); }

    static bool validAddress(const QString &address, bool hosted);

private:
    struct Change {
        struct Link {
            CloudProvider provider;
            QString proof;
        };
        struct Address {
            CloudAddress kind;
            QString address, proof;
        };
        std::variant<CloudDeletion, Link, CloudAction::Unlink, Address, CloudAction::Issue> what;

        QString target() const; // by which the service knows what is approved
    };

    // What is waited for. Where there is a reference, it names the code that was sent; without one, the user has it sent first.
    struct Idle { };
    struct NewAddress {
        CloudAddress kind;
        QString address, reference;
    };
    struct Approval {
        Change change;
        QString reference{};
    };
    struct Recovery {
        QString bearer, login, contact;
        QString identity{}; // the proof of the sign-in address, once there is one
        QString reference{};

        CloudPrompt next() const;
        Json purpose() const;
    };
    struct Statement {
        CloudProvider provider;
        QString verifier, state;
    };

    Outcome begin(const CloudAction &action, const CloudClient &client, const QString &access);
    Outcome begin(const CloudAction::Provider &provider, const CloudClient &client, const QString &access);
    Outcome begin(const CloudAction::Recover &recover, const CloudClient &client, const QString &access);
    Outcome begin(const CloudAction::Address &address, const CloudClient &client, const QString &access);
    Outcome approve(const Change &change);
    Outcome send(const CloudClient &client, const QString &access);
    Outcome answer(const QString &text, const CloudClient &client, const QString &access);
    Outcome answer(const Statement &statement, const QString &token, const CloudClient &client, const QString &access);
    Outcome answer(Recovery recovery, const QString &code, const CloudClient &client);
    Outcome answer(const NewAddress &address, const QString &code, const CloudClient &client, const QString &access);
    Outcome answer(const Approval &approval, const QString &code, const CloudClient &client, const QString &access);
    static Outcome apply(const Change &change, const QString &proof, const CloudClient &client, const QString &access);

    std::variant<Idle, NewAddress, Approval, Recovery, Statement> pending_;
};
