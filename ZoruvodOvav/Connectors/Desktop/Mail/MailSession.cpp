#include "Connectors/Desktop/Mail/MailSession.h"

#include <QDir>

typedef struct {
    CamelSession parent;
} PostSession;
typedef struct {
    CamelSessionClass parent_class;
} PostSessionClass;
G_DEFINE_TYPE(PostSession, post_session, CAMEL_TYPE_SESSION)

// What belongs to a server that the library connects to, on whichever thread it does.
template <class Use>
static bool withKeeper(CamelService *service, GCancellable *cancellable, GError **error, Use use)
{
    const OwnContext context;
    const auto registry = SourceRegistry::open(cancellable, error);
    if (!registry)
        return false;
    const Sources sources(registry);
    const auto keeper = sources.keeper(service);
    return keeper && use(sources, keeper.get());
}

static gboolean authenticate(CamelSession *, CamelService *service, const gchar *mechanism, GCancellable *cancellable, GError **error)
{
    if (mechanism && QByteArray(mechanism) == "none")
        mechanism = nullptr;
    const CamelServiceAuthType *type = mechanism ? camel_sasl_authtype(mechanism) : nullptr;
    if (!type || type->need_password) {
        ENamedParameters *found = nullptr;
        withKeeper(service, cancellable, nullptr, [&](const Sources &sources, ESource *keeper) {
            return e_source_credentials_provider_lookup_sync(sources.credentials.get(), keeper, cancellable, &found, nullptr);
        });
        const char *password = found ? e_named_parameters_get(found, E_SOURCE_CREDENTIAL_PASSWORD) : nullptr;
        camel_service_set_password(service, password);
        const bool isKnown = password;
        e_named_parameters_free(found);
        if (!isKnown) {
            g_set_error_literal(error, CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE, noPassword);
            return false;
        }
    }
    const CamelAuthenticationResult result = camel_service_authenticate_sync(service, mechanism, cancellable, error);
    if (result == CAMEL_AUTHENTICATION_REJECTED)
        g_set_error_literal(error, CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE, "refused");
    return result == CAMEL_AUTHENTICATION_ACCEPTED;
}

static gboolean token(CamelSession *, CamelService *service, gchar **token, gint *expires, GCancellable *cancellable, GError **error)
{
    return withKeeper(service, cancellable, error, [&](const Sources &, ESource *keeper) {
        return e_source_get_oauth2_access_token_sync(keeper, cancellable, token, expires, error);
    });
}

// Whom the user trusts was asked when the account was set up. Nobody is asked here.
static CamelCertTrust trust(CamelSession *, CamelService *, GTlsCertificate *, GTlsCertificateFlags)
{
    return CAMEL_CERT_TRUST_UNKNOWN;
}

static void post_session_class_init(PostSessionClass *type)
{
    CamelSessionClass *session = CAMEL_SESSION_CLASS(type);
    session->authenticate_sync = authenticate;
    session->get_oauth2_access_token_sync = token;
    session->trust_prompt = trust;
}

static void post_session_init(PostSession *) { }

MailSession &MailSession::of(const QString &folder)
{
    static MailSession &only = *new MailSession(folder);
    return only;
}

MailSession::MailSession(const QString &folder)
{
    camel_init(e_get_user_data_dir(), false); // where the certificates are that the user has accepted
    camel_provider_init();
    e_source_camel_register_types();
    QDir().mkpath(folder);
    const QByteArray place = folder.toUtf8();
    session_ = held(CAMEL_SESSION(
        g_object_new(post_session_get_type(), "user-data-dir", place.constData(), "user-cache-dir", place.constData(), nullptr)));
    camel_session_set_online(session_.get(), true);
}

std::shared_ptr<void> MailSession::visit(GCancellable *cancellable)
{
    static constexpr auto longRest = std::chrono::seconds(30);
    const std::lock_guard lock(mutex_);
    if (visitors_++ == 0 && BootClock::now() - restsSince_ > longRest) {
        GList *services = camel_session_list_services(session_.get());
        for (GList *at = services; at; at = at->next)
            camel_service_disconnect_sync(static_cast<CamelService *>(at->data), false, cancellable, nullptr);
        g_list_free_full(services, g_object_unref);
    }
    return {this, [](MailSession *session) {
                const std::lock_guard lock(session->mutex_);
                --session->visitors_;
                session->restsSince_ = BootClock::now();
            }};
}

std::shared_ptr<CamelService> MailSession::service(const QString &id, const char *extension, CamelProviderType type, const Sources &sources)
{
    const std::lock_guard lock(mutex_);
    const auto source = sources.source(id);
    if (!source)
        throw Failure("The account was removed meanwhile.");
    auto *backend = static_cast<ESourceBackend *>(e_source_get_extension(source.get(), extension));
    const char *kind = e_source_backend_get_backend_name(backend);
    e_source_get_extension(source.get(), e_source_camel_get_extension_name(kind)); // or the text would lack its settings at first
    const QByteArray uid = id.toUtf8(), settings = taken(e_source_to_string(source.get(), nullptr)).toUtf8();
    if (const auto known = held(camel_session_ref_service(session_.get(), uid.constData()))) {
        if (settings_.value(id) == settings)
            return known;
        camel_session_remove_service(session_.get(), known.get());
        order_.forgetAll();
    }
    GError *error = nullptr;
    const auto service = held(camel_session_add_service(session_.get(), uid.constData(), kind, type, &error));
    if (!service) {
        const std::shared_ptr<GError> reason(error, g_error_free);
        throw Failure(QString::fromUtf8(reason->message) + '.');
    }
    e_source_camel_configure_service(source.get(), service.get());
    camel_service_set_display_name(service.get(), e_source_get_display_name(source.get()));
    settings_.insert(id, settings);
    return service;
}

std::shared_ptr<void> MailSession::turn(const QString &service, const GLibWork &work)
{
    const auto own = [&] {
        const std::lock_guard lock(mutex_);
        std::shared_ptr<std::timed_mutex> &turn = turns_[service];
        return turn ? turn : turn = std::make_shared<std::timed_mutex>();
    }();
    while (!own->try_lock_for(std::chrono::milliseconds(100)))
        work.throwIfOver();
    return {nullptr, [own](void *) { own->unlock(); }};
}

std::optional<QString> MailSession::sign(const QString &mailbox) const
{
    const std::lock_guard lock(mutex_);
    const auto known = signs_.find(mailbox);
    return known == signs_.end() ? std::nullopt : std::optional(*known);
}

void MailSession::keepSign(const QString &mailbox, const QString &sign)
{
    const std::lock_guard lock(mutex_);
    signs_.insert(mailbox, sign);
}
