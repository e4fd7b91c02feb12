#pragma once

#include "Platform/Names.h"

#include <variant>

// The words in which an account is changed step by step: what the user does next, and what is then asked of them.

enum class CloudProvider { Apple, Google };
template <>
inline constexpr auto namesOf<CloudProvider> = std::array{"apple", "google"};

enum class CloudAddress { Contact, SignIn };
template <>
inline constexpr auto namesOf<CloudAddress> = std::array{"contact", "signin"};

// A scheduled deletion can be taken back until a deadline.
enum class CloudDeletion { Scheduled, Immediate };
template <>
inline constexpr auto namesOf<CloudDeletion> = std::array{"scheduled", "immediate"};

struct CloudAction {
    struct Address {
        CloudAddress kind;
        QString address;
    };
    struct Recover {
        QString code, login, contact;
    };
    struct Provider { // to sign in with, or to link when signed in
        CloudProvider provider;
    };
    struct Unlink {
        QString identityId;
    };
    struct Delete {
        CloudDeletion mode;
    };
    struct Answer { // what the prompt asked for
        QString text;
    };
    struct Issue { }; // a new recovery code
    struct Send { }; // the code that the prompt offers
    struct Cancel { };
    std::variant<Address, Recover, Provider, Unlink, Delete, Answer, Issue, Send, Cancel> what;
};

struct CloudPrompt {
    enum class Kind {
        Destination, // enter the code sent to the new address
        RecoveryLogin, // or to the new sign-in address, or the new contact address, of an account that is recovered
        RecoveryContact,
        Verification, // enter the code that approves the change
        Statement, // hand over the provider's identity token
        Approve, // have a code sent that approves the change
        SendLogin, // or one to the new sign-in address, or the new contact address
        SendContact,
    };
    Kind kind{};
    QString reference{}; // names the code that was sent; of a statement, what the token is bound to
    std::optional<CloudProvider> provider{}; // of a statement
    bool operator==(const CloudPrompt &) const = default;
};

// Why a change ended the sign-in.
struct CloudExit {
    struct Deletion {
        QString status;
        std::optional<QString> deadline{}; // until which the account can be restored
        bool operator==(const Deletion &) const = default;
    };
    struct Replaced { // the sign-in address
        bool operator==(const Replaced &) const = default;
    };
    std::variant<Deletion, Replaced> what;
    bool operator==(const CloudExit &) const = default;
};
