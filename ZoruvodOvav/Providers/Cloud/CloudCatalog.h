#pragma once

#include "Platform/Names.h"

#include <QStringList>

struct CloudInput;

// What the maker hosts.
enum class CloudService { Intelligence, ImageGeneration };
template <>
inline constexpr auto namesOf<CloudService> = std::array{"intelligence", "image_generation"};

enum class CloudPlan { Monthly };
template <>
inline constexpr auto namesOf<CloudPlan> = std::array{"monthly"};

enum class CloudPurchaseUse { Personal, Business };
template <>
inline constexpr auto namesOf<CloudPurchaseUse> = std::array{"personal", "business"};

// What an account may use of the hosted service, how much of it is used up, and how it pays. Times are seconds since 1970.
struct CloudCatalog {
    struct Rights {
        struct Capabilities {
            bool cloudInference = false; // any hosted generation
            bool imageGeneration = false;
            bool documentProcessing = false; // files and pictures that go with a text
            bool operator==(const Capabilities &) const = default;
        };
        struct Limits {
            qint64 concurrentRequests = 0;
            bool operator==(const Limits &) const = default;
        };
        QString accountId{};
        Capabilities capabilities{};
        QStringList models{};
        Limits limits{};
        bool operator==(const Rights &) const = default;
    };

    struct Balance {
        struct Subscription {
            enum class Status {
                None,
                Pending, // a checkout is under way
                Active,
                Ending, // paid until `through`, and not renewed
                PastDue,
                Ended,
                Reviewing,
            };
            Status status{};
            qint64 through = 0; // the end of what is paid; 0 when nothing is
            std::optional<bool> checkoutEnabled{}, portalEnabled{};
            std::optional<bool> selectUse{}; // the user says what it is for before paying
            std::optional<CloudPurchaseUse> purchaseUse{};
            bool testOnly = false; // nothing is really charged
            bool operator==(const Subscription &) const = default;
        };
        enum class Warning { Approaching, NearlyUsed, Exhausted };

        QString plan{}; // "pro" or "free"
        QString timeZone{};
        qint64 percentUsed = 0; // of the week's allowance
        qint64 resetsAt = 0;
        bool pending = false; // some requests aren't counted yet
        bool canGenerate = false;
        std::optional<Subscription> subscription{};

        std::optional<Warning> warning() const;
        bool operator==(const Balance &) const = default;
    };

    Rights rights{};
    Balance balance{};
    QList<CloudService> services{}; // those on offer now

    bool active() const { return rights.capabilities.cloudInference && balance.plan == "pro"; }
    // Whether it covers this request; nobody is asked.
    bool permits(const CloudInput &input) const;
    bool operator==(const CloudCatalog &) const = default;
};
template <>
inline constexpr auto namesOf<CloudCatalog::Balance::Subscription::Status> =
    std::array{"none", "pending", "active", "ending", "past_due", "ended", "reviewing"};
