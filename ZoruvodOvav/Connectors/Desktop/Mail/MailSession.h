#pragma once

#include "Connectors/Desktop/Mail/MailboxOrder.h"
#include "Connectors/Desktop/SourceRegistry.h"

// The accounts as they are set up now.
struct Sources {
    explicit Sources(const std::shared_ptr<ESourceRegistry> &registry) :
        registry(registry), credentials(held(e_source_credentials_provider_new(registry.get())))
    {
    }

    std::shared_ptr<ESourceRegistry> registry;
    std::shared_ptr<ESourceCredentialsProvider> credentials;

    std::shared_ptr<ESource> source(const QString &id) const
    {
        return held(e_source_registry_ref_source(registry.get(), id.toUtf8().constData()));
    }
    // The source that an account's password belongs to: of some, one for mail and calendars together.
    std::shared_ptr<ESource> keeper(CamelService *service) const
    {
        const auto source = this->source(QString::fromUtf8(camel_service_get_uid(service)));
        if (!source)
            return nullptr;
        const auto keeper = held(e_source_credentials_provider_ref_credentials_source(credentials.get(), source.get()));
        return keeper ? keeper : source;
    }
};

// The one session with all mail servers. It stays open between calls, or each would begin with a greeting and a password.
class MailSession {
public:
    static MailSession &of(const QString &folder);

    // For as long as somebody is at work. A server doesn't tell whoever has a mailbox open that another program has deleted it and made
    // another one of its name. So after a rest all connections begin anew.
    std::shared_ptr<void> visit(GCancellable *cancellable);

    // As the user has set it up by now.
    std::shared_ptr<CamelService> service(const QString &id, const char *extension, CamelProviderType type, const Sources &sources);

    // For as long as it is held, nobody else uses the service: all have the same connection, and whoever is done first would end it.
    std::shared_ptr<void> turn(const QString &service, const GLibWork &work);

    MailboxOrder &order() { return order_; }

    // What told the mailbox from others of its name when it was last read. Nothing before that.
    std::optional<QString> sign(const QString &mailbox) const;
    void keepSign(const QString &mailbox, const QString &sign);

private:
    explicit MailSession(const QString &folder);

    std::shared_ptr<CamelSession> session_;
    mutable std::mutex mutex_;
    int visitors_ = 0;
    BootClock::time_point restsSince_{};
    QHash<QString, QByteArray> settings_; // of each service, as they were when it was added
    QHash<QString, std::shared_ptr<std::timed_mutex>> turns_; // of each service
    MailboxOrder order_;
    QHash<QString, QString> signs_;
};

inline constexpr const char *noPassword = "no password";

// Calls what only succeeds with an answer. `account` is whose server it asks.
template <class Call>
auto must(const QString &account, Call call, const GLibWork &work)
{
    static const QString hint = " Try again later; the user can check the connection and the account's settings.";
    const QString lost = "The connection to the mail server of " + account + " was lost." + hint;
    try {
        const auto answer = work(call);
        if (!answer)
            throw Failure(lost);
        return answer;
    } catch (const GLibFailure &failure) {
        if (QByteArray(g_quark_to_string(failure.domain)) == "camel-imapx-server-error-quark") // no header has it
            throw GLibFailure(lost, failure.domain, failure.code);
        if (failure.is(CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE))
            throw Failure((failure.message().contains(noPassword)
                                  ? "The keyring gave no password for " + account + ". The user can unlock it, or enter the password anew"
                                  : "The mail server didn't accept the password of " + account + ". The user can enter it anew") +
                " in Evolution, or under Online Accounts in the desktop's settings.");
        if (failure.domain == G_IO_ERROR || failure.domain == G_RESOLVER_ERROR)
            throw GLibFailure(failure.message() + hint, failure.domain, failure.code);
        throw;
    }
}
