#pragma once

#include "Providers/Cloud/CloudReply.h"
#include "Providers/Cloud/CloudWork.h"
#include "Web/HTTPSession.h"

// Gives a token that the service takes now.
using CloudAccess = std::function<QString()>;

// The one way to the maker's hosted service. It refuses what that service must not be sent, follows no redirect, tries nothing twice, and
// checks each answer. Operations wait, and throw `CloudFailure`, or `Cancelled` when the work is stopped. Any number of threads may use
// one.
class CloudClient {
public:
    enum class Service {
        Production,
        Pilot, // hosted too, with payments that are only tests
        Sandbox, // on this computer
    };

    // Throws `Unavailable` without an address.
    CloudClient(const QUrl &address, Service service);

    const QUrl &address() const { return address_; }
    Service service() const { return service_; }
    bool isProduction() const { return service_ == Service::Production; }
    // Whether accounts are real members'; in the sandbox all is made up.
    bool privateMembership() const { return service_ != Service::Sandbox; }

    // What goes with a request besides its body. Empty texts are left out.
    struct Proofs {
        QString access; // the token
        QString key; // by which the service knows a request that comes again
        QString approval; // the proof that the user approved the change
    };

    // One try. `path` stands below "/v1/".
    CloudReply request(const QString &method, const QString &path, const std::optional<Json> &body = {}, const Proofs &proofs = {}) const;

    // Its steps, for those who look at more than the reply.
    HTTPRequest makeRequest(const QString &method, const QString &path, const std::optional<Json> &body, const Proofs &proofs) const;
    HTTPResponse send(const HTTPRequest &request) const;
    // Throws what the status means, else reads the reply.
    static CloudReply checked(const HTTPResponse &response, const QString &path, bool hasCode = false);

    // A catalog that agrees with itself and belongs to the owner.
    CloudCatalog catalog(const QString &owner, const QString &access) const;
    CloudCatalog::Balance usage(const QString &access) const;

    // Carries out one piece of work for the account.
    CloudOutcome work(const CloudWork &work, const QString &owner, const CloudAccess &access) const;

    // Sends the request once. When its answer is lost, the service is asked what became of it; when nobody can tell, or the work is
    // stopped, it is `Pending`.
    CloudOutcome generate(const CloudInput &input, const QUuid &key, const CloudAccess &access, const CloudUpdate &update) const;
    CloudOutcome inspect(const QUuid &key, const QString &access) const;

    // A page of the payment service, for paying or for what was bought; fails for any other.
    QUrl billingURL(const QString &text, bool portal) const;

    void remove(const QString &file, const QString &access) const;
    static bool fileID(const QString &text);

    // As the service writes identifiers.
    static QString text(const QUuid &id) { return id.toString(QUuid::WithoutBraces).toUpper(); }

    static bool isReceipt(const QString &path);
    static bool isFileRequest(const QString &method, const QString &path);

private:
    void refuseUnfit(const QString &method, const QString &path, const Json &body, const Proofs &proofs) const;
    CloudCatalog::Balance validated(const CloudReply &reply) const;
    CloudOutcome checkout(const CloudWork::Checkout &checkout, const QString &access) const;
    CloudOutcome portal(const QUuid &id, const QString &access) const;
    CloudOutcome preview(const QString &file, const QString &access) const;
    QString upload(const CloudInput &input, const QString &access) const;
    CloudOutcome stream(const CloudInput &input, const std::optional<QString> &file, const QUuid &key, const CloudAccess &access,
        const CloudUpdate &update) const;

    const QUrl address_;
    const Service service_;
    const std::shared_ptr<HTTPSession> session_;
};
