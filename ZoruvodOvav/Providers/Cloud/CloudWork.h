#pragma once

#include "Providers/Cloud/CloudCatalog.h"
#include "Providers/Cloud/CloudTurn.h"

#include <QUrl>
#include <QUuid>
#include <functional>
#include <variant>

// What an account asks of the hosted service, and its answers.

// The service's record of one generation.
struct CloudJob {
    enum class State {
        Completed,
        Reserved, // still at work
        Uncertain,
        Released, // nothing was made or counted
    };
    QString id{};
    CloudService service{};
    State state{};
    std::optional<QString> output{}; // the file with a finished picture
    QList<CloudCall> calls{};

    bool pending() const { return state == State::Reserved || state == State::Uncertain; }
    bool operator==(const CloudJob &) const = default;
};
template <>
inline constexpr auto namesOf<CloudJob::State> = std::array{"completed", "reserved", "uncertain", "released"};

// One request for a reply or a picture.
struct CloudInput {
    CloudService service{};
    QString prompt{};
    bool sampleDocument = false; // the service's own, to try it with
    std::optional<QByteArray> document{}; // a short text
    std::optional<CloudTurn> turn{}; // an agent's, in place of the prompt
    bool operator==(const CloudInput &) const = default;
};

// Hears the whole reply as it has come so far.
using CloudUpdate = std::function<void(const QString &text)>;

// A request's identifier is chosen by whoever asks. The same one again is the same request: nothing is done or paid twice.
struct CloudWork {
    struct Usage { // what is used by now, for a catalog that is known
        CloudCatalog catalog;
    };
    struct Checkout {
        CloudPlan plan{};
        QUuid id;
        bool acceptedMonthlyTerms = false;
        std::optional<CloudPurchaseUse> purchaseUse{};
        bool confirmedLocation = false;
    };
    struct Portal {
        QUuid id;
    };
    struct Generate {
        CloudInput input;
        QUuid id;
        CloudUpdate update{};
    };
    struct Inspect { // what became of a generation
        QUuid id;
    };
    struct Preview { // a finished picture
        QString file;
    };
    struct Remove {
        QString file;
    };
    struct Refresh { }; // the whole catalog
    std::variant<Usage, Checkout, Portal, Generate, Inspect, Preview, Remove, Refresh> what;
};

struct CloudOutcome {
    struct Checkout { // that needs no page
        CloudPlan plan{};
        QString id;
        bool operator==(const Checkout &) const = default;
    };
    struct Browser { // a page to open
        QUrl url;
        std::optional<QString> checkout{};
        bool operator==(const Browser &) const = default;
    };
    struct Result {
        CloudJob job;
        QString text{};
        bool operator==(const Result &) const = default;
    };
    struct Pending { // nobody knows yet what became of it
        QUuid id;
        bool operator==(const Pending &) const = default;
    };
    struct Image {
        QByteArray data; // a PNG
        qint64 expires = 0; // seconds since 1970
        bool operator==(const Image &) const = default;
    };
    struct Removed {
        bool operator==(const Removed &) const = default;
    };
    std::variant<CloudCatalog, Checkout, Browser, Result, Pending, Image, Removed> what;
    bool operator==(const CloudOutcome &) const = default;
};
