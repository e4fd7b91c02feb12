/*
 * Lists, reads, moves, marks and sends the mail of the accounts that are set up in Evolution,
 * through its data server's libraries and Camel. What outlives one call stands in the single Post:
 * the session with its connections, the lists of mailboxes that stay open, and the turns of who
 * may use a transport. An EvolutionMail lives for one piece of work and goes from an account to
 * its store, then to a folder that is refreshed, and only then to the letters. Calls to the
 * library that may fail mostly run through must(), which turns errors into sentences for the user.
 * Outside, a letter's number carries the sign of its mailbox; missing() takes that off before the
 * library sees the number.
 */
#include "Connectors/Desktop/MailStore.h"
#include "Connectors/Desktop/SourceRegistry.h"

#include <QDir>
#include <QHash>
#include <QSet>
#include <atomic>
#include <camel/camel.h>
#include <cstring>
#include <ranges>

using Folder = std::shared_ptr<CamelFolder>;
using Store = std::shared_ptr<CamelStore>;

namespace {

// The accounts as they are set up now.
struct Sources {
    explicit Sources(const std::shared_ptr<ESourceRegistry> &registry) :
        registry(registry), credentials(held(e_source_credentials_provider_new(registry.get())))
    {
    }

    // The source of an id is null once its account has been removed, which the callers check.
    std::shared_ptr<ESourceRegistry> registry;
    std::shared_ptr<ESourceCredentialsProvider> credentials;

    std::shared_ptr<ESource> source(const QString &id) const
    {
        return held(e_source_registry_ref_source(registry.get(), id.toUtf8().constData()));
    }
    // The source that an account's password belongs to: of some, one for mail and calendars together.
    std::shared_ptr<ESource> keeper(CamelService *service) const
    {
        // A service is added to the session under the id of its source, so its uid leads back to
        // the account.
        const auto source = this->source(QString::fromUtf8(camel_service_get_uid(service)));
        if (!source)
            return nullptr;
        // An account that belongs to a collection has its password stored with the collection.
        // Without one, the account's own source is the keeper.
        const auto keeper = held(e_source_credentials_provider_ref_credentials_source(credentials.get(), source.get()));
        return keeper ? keeper : source;
    }
};

// The little that is needed to put letters in order. The number is the library's own, without the
// sign of the mailbox.
struct Dated {
    gint64 date;
    QByteArray number;
};
using NewestFirst = std::shared_ptr<const std::vector<Dated>>;

// Beyond it, dated() has all heads loaded in one go, and isLoaded() looks whether a kept mailbox
// still has them in memory.
constexpr size_t manyLetters = 1000; // in one mailbox

// The letters of a mailbox in their order, until one comes or goes. The mailbox stays open meanwhile, or all would be read anew.
struct Sorted {
    // Holding it also keeps its address from being given to another folder, and Post::sorted_
    // finds the mailbox by that address.
    Folder folder;
    // Shared with the handlers that watch() connects, so they may still set it when this struct is
    // gone. Atomic, because they run on whichever thread changes the index.
    std::shared_ptr<std::atomic<bool>> isOld = std::make_shared<std::atomic<bool>>(false);
    // Filled only after watch() has begun, and never changed afterwards: whoever got the list may
    // go on reading it while Post drops its own share.
    NewestFirst letters;
};

// The one session with all mail servers. It stays open between calls, or each would begin with a greeting and a password.
class Post {
public:
    static Post &of(const QString &folder);

    // For as long as somebody is at work. A server doesn't tell whoever has a mailbox open that another program has deleted it and made
    // another one of its name. So after a rest all connections begin anew.
    std::shared_ptr<void> visit(GCancellable *cancellable);

    // As the user has set it up by now.
    std::shared_ptr<CamelService> service(const QString &id, const char *extension, CamelProviderType type, const Sources &sources);

    // For as long as it is held, nobody else uses the service: all have the same connection, and whoever is done first would end it.
    std::shared_ptr<void> turn(const QString &service, const GLibWork &work);

    // What is known of the mailbox as it is now, if anything.
    NewestFirst sorted(const Folder &folder) const;
    void keep(const Sorted &mailbox);
    void forget(const Folder &folder);

    // What told the mailbox from others of its name when it was last read. Nothing before that.
    std::optional<QString> sign(const QString &mailbox) const;
    void keepSign(const QString &mailbox, const QString &sign);

private:
    explicit Post(const QString &folder);

    std::shared_ptr<CamelSession> session_;
    // Guards what stands below it, and the adding and removing of services in the session. It is
    // not held while somebody waits for a turn.
    mutable std::mutex mutex_;
    // How many visits are going on. Connections are only ended by the visit that finds none before
    // it.
    int visitors_ = 0;
    BootClock::time_point restsSince_{};
    // Compared as text with what the source says now: if a host or a port was changed, the service
    // is made anew.
    QHash<QString, QByteArray> settings_; // of each service, as they were when it was added
    QHash<QString, std::shared_ptr<std::timed_mutex>> turns_; // of each service
    // The key is a bare address. It stays unique because the value holds the folder for as long as
    // the entry exists.
    QHash<CamelFolder *, Sorted> sorted_;
    // By the account's id, a slash and the mailbox's path, as EvolutionMail::folder() builds it.
    QHash<QString, QString> signs_;
};

}

// A session of the library without any data of its own. It exists to answer the three questions
// that a service asks while it connects: see post_session_class_init().
typedef struct {
    CamelSession parent;
} PostSession;
typedef struct {
    CamelSessionClass parent_class;
} PostSessionClass;
// Defines post_session_get_type() and expects the two functions post_session_class_init() and
// post_session_init() by exactly these names.
G_DEFINE_TYPE(PostSession, post_session, CAMEL_TYPE_SESSION)

// What belongs to a server that the library connects to, on whichever thread it does.
template <class Use>
static bool withKeeper(CamelService *service, GCancellable *cancellable, GError **error, Use use)
{
    // Made first and so destroyed last, after the registry and the sources that are opened below.
    const OwnContext context;
    const auto registry = SourceRegistry::open(cancellable, error);
    if (!registry)
        return false;
    const Sources sources(registry);
    const auto keeper = sources.keeper(service);
    // The bare pointer is good only during the call, since `keeper` lets go of the source on
    // return. Without a source for the service, `use` isn't called at all.
    return keeper && use(sources, keeper.get());
}

// must() looks for this text in the error, to tell a silent keyring from a password that the
// server has refused. Both come with the same error code.
static constexpr const char *noPassword = "no password";

// The library calls this from within camel_service_connect_sync(). It fetches the password anew
// for each login that needs one, hands it to the service and then lets the service log in.
static gboolean authenticate(CamelSession *, CamelService *service, const gchar *mechanism, GCancellable *cancellable, GError **error)
{
    if (mechanism && QByteArray(mechanism) == "none")
        mechanism = nullptr;
    const CamelServiceAuthType *type = mechanism ? camel_sasl_authtype(mechanism) : nullptr;
    // With no mechanism named, or one the library doesn't know, a password is expected. One that
    // works without, as OAuth2 does, skips the keyring and gets what it needs from token().
    if (!type || type->need_password) {
        ENamedParameters *found = nullptr;
        // Errors of the lookup are dropped here, because a GError may be set only once and the one
        // below is what must() understands.
        withKeeper(service, cancellable, nullptr, [&](const Sources &sources, ESource *keeper) {
            return e_source_credentials_provider_lookup_sync(sources.credentials.get(), keeper, cancellable, &found, nullptr);
        });
        const char *password = found ? e_named_parameters_get(found, E_SOURCE_CREDENTIAL_PASSWORD) : nullptr;
        camel_service_set_password(service, password);
        // `password` points into `found`, so whether there is one has to be noted before that is
        // freed.
        const bool isKnown = password;
        e_named_parameters_free(found);
        if (!isKnown) {
            g_set_error_literal(error, CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE, noPassword);
            return false;
        }
    }
    // There are three outcomes. With an error the library has filled `error` itself; with a
    // rejection it hasn't, so that is done here; only acceptance counts as success.
    const CamelAuthenticationResult result = camel_service_authenticate_sync(service, mechanism, cancellable, error);
    if (result == CAMEL_AUTHENTICATION_REJECTED)
        g_set_error_literal(error, CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE, "refused");
    return result == CAMEL_AUTHENTICATION_ACCEPTED;
}

static gboolean token(CamelSession *, CamelService *service, gchar **token, gint *expires, GCancellable *cancellable, GError **error)
{
    // The token too belongs to the keeper: for an account within a collection, that is the
    // collection. The library gets the string and how long it is valid.
    return withKeeper(service, cancellable, error, [&](const Sources &, ESource *keeper) {
        return e_source_get_oauth2_access_token_sync(keeper, cancellable, token, expires, error);
    });
}

// Whom the user trusts was asked when the account was set up. Nobody is asked here.
static CamelCertTrust trust(CamelSession *, CamelService *, GTlsCertificate *, GTlsCertificateFlags)
{
    // Neither an acceptance nor a lasting refusal.
    return CAMEL_CERT_TRUST_UNKNOWN;
}

static void post_session_class_init(PostSessionClass *type)
{
    // These run whenever the library needs them while it connects, on its thread of the moment,
    // and so they share nothing with the EvolutionMail that asked for the connection.
    CamelSessionClass *session = CAMEL_SESSION_CLASS(type);
    session->authenticate_sync = authenticate;
    session->get_oauth2_access_token_sync = token;
    session->trust_prompt = trust;
}

static void post_session_init(PostSession *) { }

Post &Post::of(const QString &folder)
{
    // Never deleted, so nothing is torn down at the program's end while a thread may still use it.
    // Only the first call's `folder` counts; later ones get the same Post whatever they name.
    static Post &only = *new Post(folder);
    return only;
}

Post::Post(const QString &folder)
{
    camel_init(e_get_user_data_dir(), false); // where the certificates are that the user has accepted
    // The order matters: the providers have to be known before types for their settings can be
    // registered, and before accounts() or service() asks for one of them.
    camel_provider_init();
    e_source_camel_register_types();
    QDir().mkpath(folder);
    const QByteArray place = folder.toUtf8();
    // Index and cache both lie in the caller's folder. `place` must stay until the object is made,
    // as only its bytes are passed.
    session_ = held(CAMEL_SESSION(
        g_object_new(post_session_get_type(), "user-data-dir", place.constData(), "user-cache-dir", place.constData(), nullptr)));
    camel_session_set_online(session_.get(), true);
}

std::shared_ptr<void> Post::visit(GCancellable *cancellable)
{
    static constexpr auto longRest = std::chrono::seconds(30);
    // Held while the old connections are ended, so that a second visitor can't get hold of a
    // service that is just being disconnected.
    const std::lock_guard lock(mutex_);
    // The count goes up in either case, as it stands on the left. After 31 seconds without
    // visitors the connections are ended, after 29 they are used again, and while another visit is
    // going on they are left alone.
    if (visitors_++ == 0 && BootClock::now() - restsSince_ > longRest) {
        GList *services = camel_session_list_services(session_.get());
        // The services stay in the session and are only disconnected: store() or send() connects
        // them again. Errors don't matter, since the connection is given up anyway.
        for (GList *at = services; at; at = at->next)
            camel_service_disconnect_sync(static_cast<CamelService *>(at->data), false, cancellable, nullptr);
        g_list_free_full(services, g_object_unref);
    }
    // The pointer is only a token: its deleter deletes nothing but counts the visitor out, as soon
    // as the last copy goes.
    return {this, [](Post *post) {
                const std::lock_guard lock(post->mutex_);
                --post->visitors_;
                // Each visitor that leaves sets it. It is looked at only when nobody is left, so
                // what counts is the time of the last one.
                post->restsSince_ = BootClock::now();
            }};
}

std::shared_ptr<CamelService> Post::service(const QString &id, const char *extension, CamelProviderType type, const Sources &sources)
{
    // Held throughout, or two threads that want the same account could both find it missing and
    // add it twice.
    const std::lock_guard lock(mutex_);
    const auto source = sources.source(id);
    if (!source)
        throw Failure("The account was removed meanwhile.");
    auto *backend = static_cast<ESourceBackend *>(e_source_get_extension(source.get(), extension));
    const char *kind = e_source_backend_get_backend_name(backend);
    e_source_get_extension(source.get(), e_source_camel_get_extension_name(kind)); // or the text would lack its settings at first
    const QByteArray uid = id.toUtf8(), settings = taken(e_source_to_string(source.get(), nullptr)).toUtf8();
    // The same text of settings means the same service, with its connection. Otherwise the old one
    // is removed before the new one takes its uid.
    if (const auto known = held(camel_session_ref_service(session_.get(), uid.constData()))) {
        if (settings_.value(id) == settings)
            return known;
        camel_session_remove_service(session_.get(), known.get());
        // The kept mailboxes may belong to the service that was just removed. All are dropped, not
        // only its own; the others are simply read again when they are asked for.
        sorted_.clear();
    }
    GError *error = nullptr;
    const auto service = held(camel_session_add_service(session_.get(), uid.constData(), kind, type, &error));
    if (!service) {
        // Frees the error even though an exception leaves the function; the message has been
        // copied into the Failure by then.
        const std::shared_ptr<GError> reason(error, g_error_free);
        throw Failure(QString::fromUtf8(reason->message) + '.');
    }
    e_source_camel_configure_service(source.get(), service.get());
    camel_service_set_display_name(service.get(), e_source_get_display_name(source.get()));
    // Remembered only after the service was added and configured. If adding it fails, the next
    // call finds no service in the session and tries again.
    settings_.insert(id, settings);
    return service;
}

std::shared_ptr<void> Post::turn(const QString &service, const GLibWork &work)
{
    // The short lock only covers finding or making the entry. Waiting for the turn happens without
    // it, or one slow transport would hold up everything else in Post. The copy of the pointer
    // stays good even if the table is rearranged.
    const auto own = [&] {
        const std::lock_guard lock(mutex_);
        std::shared_ptr<std::timed_mutex> &turn = turns_[service];
        return turn ? turn : turn = std::make_shared<std::timed_mutex>();
    }();
    // Wakes ten times a second to see whether the work was stopped or has run out of time, which a
    // plain lock would never notice.
    while (!own->try_lock_for(std::chrono::milliseconds(100)))
        work.throwIfOver();
    // The pointer itself is null, so testing it says nothing about whether the turn is held; the
    // deleter runs nevertheless when the last copy is reset. That has to happen on the thread that
    // took the turn, as the mutex demands.
    return {nullptr, [own](void *) { own->unlock(); }};
}

// Each refresh goes through all letters that are in memory, and only a mailbox that is closed lets go of them.
static bool isLoaded(const Folder &folder, const std::vector<Dated> &letters)
{
    // The last one is the oldest. A listing loads the heads of the newest ones it shows, so the
    // oldest being in memory is a sign that something has loaded them all. The size is asked
    // first, which also keeps back() from an empty list.
    return letters.size() > manyLetters &&
        held(camel_folder_summary_peek_loaded(camel_folder_get_folder_summary(folder.get()), letters.back().number.constData()));
}

NewestFirst Post::sorted(const Folder &folder) const
{
    const std::lock_guard lock(mutex_);
    const auto known = sorted_.find(folder.get());
    // Null in three cases: the mailbox was never kept, a letter has come or gone since, or its
    // heads fill the memory. In each of them EvolutionMail::all() opens it anew.
    return known == sorted_.end() || *known->isOld || isLoaded(folder, *known->letters) ? nullptr : known->letters;
}

void Post::forget(const Folder &folder)
{
    const std::lock_guard lock(mutex_);
    // Gives up Post's hold on the folder. It closes only when nobody else has it either, which is
    // why all() also resets its own.
    sorted_.remove(folder.get());
}

void Post::keep(const Sorted &mailbox)
{
    static constexpr int most = 20; // mailboxes that stay open
    const std::lock_guard lock(mutex_);
    // With 20 kept, the next one empties the list and is then alone in it. Lists that somebody is
    // still reading stay alive through their own pointers.
    if (sorted_.size() >= most)
        sorted_.clear();
    sorted_.insert(mailbox.folder.get(), mailbox);
}

std::optional<QString> Post::sign(const QString &mailbox) const
{
    const std::lock_guard lock(mutex_);
    const auto known = signs_.find(mailbox);
    // Nothing and an empty sign are different: nothing means that the mailbox wasn't read since
    // the program began, empty that it was and has no sign. folder() asks the index on the disk
    // only in the first case.
    return known == signs_.end() ? std::nullopt : std::optional(*known);
}

void Post::keepSign(const QString &mailbox, const QString &sign)
{
    const std::lock_guard lock(mutex_);
    signs_.insert(mailbox, sign);
}

// Marks it as old when a letter comes or goes, from whichever thread it is noticed.
static void watch(const Sorted &mailbox)
{
    using Mark = std::shared_ptr<std::atomic<bool>>;
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK needs. The handler
    // gets its own share of the mark as data.
    const auto mark = +[](GObject *, GParamSpec *, gpointer isOld) { **static_cast<Mark *>(isOld) = true; };
    // Runs when a handler is disconnected or the summary itself goes, and lets go of that
    // handler's share.
    const GClosureNotify forget = [](gpointer isOld, GClosure *) { delete static_cast<Mark *>(isOld); };
    // The first count changes when letters are added or removed, the second when they are marked
    // as deleted, which the lists leave out as well. Each connection gets a share made for it
    // alone, since each frees its own.
    for (const char *signal : {"notify::saved-count", "notify::deleted-count"})
        g_signal_connect_data(camel_folder_get_folder_summary(mailbox.folder.get()), signal, G_CALLBACK(mark), new Mark(mailbox.isOld),
            forget, GConnectFlags(0));
}

static QStringList addressesIn(CamelInternetAddress *list)
{
    QStringList addresses;
    const char *name = nullptr, *address = nullptr;
    // No list gives no addresses. The names are read along, because the call returns both, and
    // dropped.
    for (int at = 0; list && camel_internet_address_get(list, at, &name, &address); ++at)
        addresses.append(QString::fromUtf8(address));
    return addresses;
}

// Many letters name no character set, one that nobody knows, or a smaller one than they use.
static QString decoded(const QByteArray &bytes, const char *charset)
{
    // The larger sets contain the smaller ones and fill their gaps: the byte 0x93 is a control
    // character in ISO-8859-1 but an opening quotation mark in CP1252.
    static const QHash<QByteArray, const char *> larger{
        {"iso-8859-1", "CP1252"}, {"shift_jis", "CP932"}, {"euc-kr", "CP949"}, {"ks_c_5601-1987", "CP949"}};
    // A missing charset arrives as null and becomes an empty name, which counts as not named.
    const QByteArray name = QByteArray(charset).toLower();
    const auto converter = [](const char *from) { return held(camel_mime_filter_charset_new(from, "UTF-8")); };
    // ASCII and UTF-8 aren't taken at their word either: both are tried as UTF-8 below, with
    // CP1252 behind that.
    const bool isNamed = !QByteArrayList{"", "us-ascii", "utf-8", "utf8"}.contains(name);
    // A name that the converter doesn't know gives no filter, and the text is then guessed at like
    // one without a name.
    auto filter = isNamed ? converter(larger.value(name, camel_iconv_charset_name(name.constData()))) : nullptr;
    if (!filter) {
        // A broken character or two are no reason to doubt the others.
        const QString text = QString::fromUtf8(bytes);
        // One character beyond ASCII that was read properly shows that the text is UTF-8. If "caf"
        // is followed by the lone byte 0xE9, only a replacement character comes out, so the text
        // is read as CP1252 and ends in é. If a proper ï stands elsewhere in it, the text stays
        // UTF-8 with one broken character.
        const auto isForeign = [](QChar letter) { return letter.unicode() >= 0x80 && letter != QChar::ReplacementCharacter; };
        if (!text.contains(QChar::ReplacementCharacter) || std::ranges::any_of(text, isForeign))
            return text;
        filter = converter("CP1252");
    }
    char *text = nullptr;
    size_t size = 0, before = 0;
    // The output lies in the filter's own memory, so it has to be copied before the filter goes.
    camel_mime_filter_complete(filter.get(), bytes.constData(), bytes.size(), 0, &text, &size, &before);
    return QString::fromUtf8(text, size);
}

static QString textOf(CamelDataWrapper *content, const GLibWork &work)
{
    const auto stream = held(g_memory_output_stream_new_resizable());
    // This undoes the transfer encoding, such as base64, but leaves the bytes in the letter's own
    // character set.
    work([&](auto *cancellable, auto **error) {
        return camel_data_wrapper_decode_to_output_stream_sync(content, stream.get(), cancellable, error);
    });
    auto *memory = G_MEMORY_OUTPUT_STREAM(stream.get());
    // Only a view of the stream's memory, without a copy: the stream must outlive it.
    const auto bytes = QByteArray::fromRawData(
        static_cast<const char *>(g_memory_output_stream_get_data(memory)), g_memory_output_stream_get_data_size(memory));
    // Lines in a letter end with a carriage return and a line feed. Only the latter is kept, which
    // asHTML() then counts on.
    return decoded(bytes, camel_content_type_param(camel_data_wrapper_get_mime_type_field(content), "charset")).remove('\r');
}

static QString asHTML(const QString &text, bool isHTML)
{
    // Escaping comes first, or the tags for the line breaks would be escaped along with the text.
    return isHTML ? text : "<p>" + text.toHtmlEscaped().replace('\n', "<br>") + "</p>";
}

// What a person reads of a letter. Of several forms of the same text, the plain one.
static void readPart(CamelMimePart *part, Letter &letter, const GLibWork &work, int depth = 0)
{
    static constexpr int deepest = 100; // no program goes on after a few
    CamelDataWrapper *content = camel_medium_get_content(CAMEL_MEDIUM(part));
    // Whatever lies deeper than a hundred levels is passed over, and what was read until then
    // stays in the letter.
    if (!content || depth > deepest)
        return;
    const char *disposition = camel_mime_part_get_disposition(part);
    const char *name = camel_mime_part_get_filename(part);
    CamelContentType *type = camel_data_wrapper_get_mime_type_field(content);
    // This is asked before the type: a text that has a file name or is meant as an attachment is
    // only listed by name and not read into the letter's text.
    if (name || (disposition && g_ascii_strcasecmp(disposition, "attachment") == 0)) {
        letter.attachments.append(name ? QString::fromUtf8(name).simplified() : "a file");
        return;
    }
    if (CAMEL_IS_MULTIPART(content)) {
        auto *parts = CAMEL_MULTIPART(content);
        // Only in an alternative do the parts say the same thing. In any other kind they follow
        // one another, and all are read.
        const bool isChoice = camel_content_type_is(type, "multipart", "alternative");
        // If none of the forms has any text, the letter stays as it was before this part.
        Letter best = letter;
        for (guint at = 0; at < camel_multipart_get_number(parts); ++at) {
            // A copy, so that the forms of an alternative don't pile up. What a rejected form has
            // added, attachments too, is dropped with it.
            Letter read = letter;
            readPart(camel_multipart_get_part(parts, at), read, work, depth + 1);
            // In a letter without text so far: if the plain form comes first, it is taken, and the
            // HTML one can't replace it. If HTML comes first, it is taken for the time being and
            // gives way to the plain one. An empty plain form replaces nothing.
            if (!isChoice)
                letter = read;
            else if (!read.text.trimmed().isEmpty() && (best.text.isEmpty() || (best.isHTML && !read.isHTML)))
                best = read;
        }
        if (isChoice)
            letter = best;
    } else if (CAMEL_IS_MIME_MESSAGE(content)) {
        // Only noted. Its text is somebody else's and isn't mixed with that of the letter. The
        // outer letter itself never gets here, since what is looked at is its content.
        letter.attachments.append("a forwarded message");
    } else if (camel_content_type_is(type, "text", "*")) {
        const bool isHTML = camel_content_type_is(type, "text", "html");
        const QString text = textOf(content, work);
        if (letter.text.trimmed().isEmpty()) {
            letter.text = text;
            letter.isHTML = isHTML;
        } else if (letter.isHTML == isHTML) {
            // Two texts of the same kind are joined with an empty line between them.
            letter.text += "\n\n" + text;
        } else {
            // A plain text followed by an HTML one, or the other way round, makes the whole letter
            // HTML; the plain half is escaped for that.
            letter.text = asHTML(letter.text, letter.isHTML) + asHTML(text, isHTML);
            letter.isHTML = true;
        }
    }
}

// Made from the index alone, without fetching the letter, so text, recipients and attachments stay
// empty. The number is the library's own: who gives it out has to add the sign.
static Letter headOf(CamelMessageInfo *info)
{
    const gint64 arrived = camel_message_info_get_date_received(info), sent = camel_message_info_get_date_sent(info);
    const guint32 flags = camel_message_info_get_flags(info);
    // The time of arrival goes first, as the sender's clock may be wrong. If neither is above
    // zero, the letter has no date rather than one in 1970.
    const gint64 date = arrived > 0 ? arrived : sent;
    return {.number = QString::fromUtf8(camel_message_info_get_uid(info)),
        .subject = QString::fromUtf8(camel_message_info_get_subject(info)),
        .from = QString::fromUtf8(camel_message_info_get_from(info)),
        .date = date > 0 ? std::optional(QDateTime::fromSecsSinceEpoch(date)) : std::nullopt,
        .isRead = bool(flags & CAMEL_MESSAGE_SEEN),
        .isFlagged = bool(flags & CAMEL_MESSAGE_FLAGGED)};
}

namespace {

// Made for one piece of work. It has its own registry, its own visit and its own GLibWork, which
// it passes to nearly all calls, while the connections belong to the Post that all share.
class EvolutionMail : public MailStore {
public:
    EvolutionMail(const QString &folder, std::stop_token stop) :
        work_(stop, std::chrono::seconds(120)), post_(Post::of(folder)), sources_(SourceRegistry::opened(work_, noMail))
    {
    }

    QList<MailAccount> accounts() override;
    QList<Mailbox> mailboxes(const MailAccount &account, bool counted) override;
    Letters letters(const MailAccount &account, const QString &mailbox, const LetterQuery &query) override;
    Letter letter(const MailAccount &account, const QString &mailbox, const QString &number) override;
    Troubles move(const MailAccount &account, const QString &mailbox, const QStringList &numbers, const MailAccount &to,
        const QString &toMailbox) override;
    Troubles mark(const MailAccount &account, const QString &mailbox, const QStringList &numbers, std::optional<bool> read,
        std::optional<bool> flagged) override;
    std::optional<QString> trash(const MailAccount &account) override;
    void create(const MailAccount &account, const QString &mailbox) override;
    QString send(const NewLetter &letter) override;

private:
    // Calls what only succeeds with an answer.
    template <class Call>
    auto must(const QString &account, Call call) const
    {
        // For calls outside of work_.finishing(). Inside, the GLibWork that it hands out has to be
        // passed instead.
        return must(account, call, work_);
    }
    template <class Call>
    auto must(const QString &account, Call call, const GLibWork &work) const;
    QString addressOf(ESource *account) const;
    Store store(const MailAccount &account);
    // Without `refreshed`, it is opened but not compared with the server, which is enough for
    // putting letters into it.
    Folder folder(const MailAccount &account, const QString &mailbox, bool refreshed = true);
    std::shared_ptr<CamelFolderInfo> tree(const Store &store, const MailAccount &account) const;
    void refresh(const Folder &folder, const QString &account) const { refresh(folder, account, work_); }
    void refresh(const Folder &folder, const QString &account, const GLibWork &work) const;
    Folder open(const Store &store, const MailAccount &account, const QString &mailbox) const;
    NewestFirst found(const Folder &folder, const LetterQuery &query, const QString &account) const;
    // Takes the folder by reference because it may close it and open it anew. The caller has to go
    // on with the new one.
    NewestFirst all(Folder &folder, const MailAccount &account, const QString &mailbox);
    Letter read(const Folder &folder, const QString &number, const QString &account) const;
    Letter takenApart(const Folder &folder, const QString &number, const QString &account) const;
    Troubles transfer(
        const MailAccount &account, const Folder &from, const QStringList &numbers, const MailAccount &other, const Folder &to) const;
    void synchronize(const Folder &folder, const QString &account, bool expunged, const GLibWork &work) const;
    bool takeOut(const Folder &folder, const QStringList &numbers, const QString &account, bool isTrash) const;
    QHash<QString, QString> usualMailboxes(const MailAccount &account);
    std::shared_ptr<ESource> identity(const std::optional<QString> &address) const;
    QString keepCopy(CamelMimeMessage *message, ESource *identity);

    // These are made in the order in which they stand here: work_ first, because the bus, the
    // visit and the sources need it, and post_ before the visit that it gives out. They go in
    // reverse, so the sources are gone before the visit ends.
    const GLibWork work_;
    const std::shared_ptr<GDBusConnection> bus_ = sessionBus(work_);
    Post &post_;
    const std::shared_ptr<void> visit_ = post_.visit(work_.cancellable());
    const OwnContext context_; // after what lives on
    const Sources sources_;
};

// Runs the call and returns its answer, which is never null or false. Errors get a text that tells
// the user what to do. Where callers decide by domain and code, as folder(), transfer() and send()
// do, these are kept.
template <class Call>
auto EvolutionMail::must(const QString &account, Call call, const GLibWork &work) const
{
    static const QString hint = " Try again later; the user can check the connection and the account's settings.";
    const QString lost = "The connection to the mail server of " + account + " was lost." + hint;
    try {
        const auto answer = work(call);
        // The library sometimes fails without saying why. This Failure isn't a GLibFailure, so it
        // passes the handler below unchanged.
        if (!answer)
            throw Failure(lost);
        return answer;
    } catch (const GLibFailure &failure) {
        if (QByteArray(g_quark_to_string(failure.domain)) == "camel-imapx-server-error-quark") // no header has it
            throw GLibFailure(lost, failure.domain, failure.code);
        // Thrown without domain and code. So transfer() doesn't take it for the refusal of a
        // single letter and gives up on the remaining ones too.
        if (failure.is(CAMEL_SERVICE_ERROR, CAMEL_SERVICE_ERROR_CANT_AUTHENTICATE))
            throw Failure((failure.message().contains(noPassword)
                                  ? "The keyring gave no password for " + account + ". The user can unlock it, or enter the password anew"
                                  : "The mail server didn't accept the password of " + account + ". The user can enter it anew") +
                " in Evolution, or under Online Accounts in the desktop's settings.");
        if (failure.domain == G_IO_ERROR || failure.domain == G_RESOLVER_ERROR)
            throw GLibFailure(failure.message() + hint, failure.domain, failure.code);
        // Others, such as a mailbox that doesn't exist, go on as they are: folder() waits for that
        // one.
        throw;
    }
}

QString EvolutionMail::addressOf(ESource *account) const
{
    auto *extension = static_cast<ESourceMailAccount *>(e_source_get_extension(account, E_SOURCE_EXTENSION_MAIL_ACCOUNT));
    // The address isn't kept with the account but with the identity that it names. An account
    // without one has an empty address.
    const auto identity = sources_.source(taken(e_source_mail_account_dup_identity_uid(extension)));
    return identity ? taken(e_source_mail_identity_dup_address(
                          static_cast<ESourceMailIdentity *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_IDENTITY))))
                    : QString();
}

QList<MailAccount> EvolutionMail::accounts()
{
    // Disabled accounts are among them, unlike in identity(), and can be told by isEnabled.
    GList *found = e_source_registry_list_sources(sources_.registry.get(), E_SOURCE_EXTENSION_MAIL_ACCOUNT);
    QList<MailAccount> accounts;
    for (GList *at = found; at; at = at->next) {
        auto *source = static_cast<ESource *>(at->data);
        auto *backend = static_cast<ESourceBackend *>(e_source_get_extension(source, E_SOURCE_EXTENSION_MAIL_ACCOUNT));
        const QString kind = QString::fromUtf8(e_source_backend_get_backend_name(backend));
        // Opening what lies on this computer would write into the index of the user's mail program.
        const CamelProvider *provider = camel_provider_get(kind.toUtf8().constData(), nullptr);
        // A provider has to be both: a transport is remote but stores nothing, and local folders
        // store but aren't remote. A kind without any provider is left out too.
        if (provider && (provider->flags & CAMEL_PROVIDER_IS_REMOTE) && (provider->flags & CAMEL_PROVIDER_IS_STORAGE))
            accounts.append({.id = QString::fromUtf8(e_source_get_uid(source)),
                .name = QString::fromUtf8(e_source_get_display_name(source)),
                .address = addressOf(source),
                .kind = kind == "imapx" ? "imap" : kind,
                .isEnabled = bool(e_source_registry_check_enabled(sources_.registry.get(), source))});
    }
    g_list_free_full(found, g_object_unref);
    return accounts;
}

Store EvolutionMail::store(const MailAccount &account)
{
    const auto service = post_.service(account.id, E_SOURCE_EXTENSION_MAIL_ACCOUNT, CAMEL_PROVIDER_STORE, sources_);
    // The same object under its other type: the pointer shares the ownership of `service`.
    const Store store(service, CAMEL_STORE(service.get()));
    must(account.name, [&](auto *, auto **) {
        return unlessSilent(account.id, work_, std::chrono::seconds(30), [&](auto *cancellable, auto **error) {
            // A store that can work offline has to be told to go online before it is connected. If
            // that fails, connecting isn't tried, and the error is the first one's.
            return (!CAMEL_IS_OFFLINE_STORE(store.get()) ||
                       camel_offline_store_set_online_sync(CAMEL_OFFLINE_STORE(store.get()), true, cancellable, error)) &&
                camel_service_connect_sync(service.get(), cancellable, error);
        });
    });
    return store;
}

void EvolutionMail::refresh(const Folder &folder, const QString &account, const GLibWork &work) const
{
    must(
        account, [&](auto *cancellable, auto **error) { return camel_folder_refresh_info_sync(folder.get(), cancellable, error); }, work);
}

std::shared_ptr<CamelFolderInfo> EvolutionMail::tree(const Store &store, const MailAccount &account) const
{
    // The whole tree from the top, without the trash and junk folders that the library only makes
    // up from marked letters.
    const auto flags = CamelStoreGetFolderInfoFlags(CAMEL_STORE_FOLDER_INFO_RECURSIVE | CAMEL_STORE_FOLDER_INFO_NO_VIRTUAL);
    return {must(account.name,
                [&](auto *cancellable, auto **error) {
                    return camel_store_get_folder_info_sync(store.get(), nullptr, flags, cancellable, error);
                }),
        camel_folder_info_free};
}

Folder EvolutionMail::open(const Store &store, const MailAccount &account, const QString &mailbox) const
{
    // Opening never makes a mailbox: with these flags, one that doesn't exist is an error.
    return held(must(account.name, [&](auto *cancellable, auto **error) {
        return camel_store_get_folder_sync(store.get(), mailbox.toUtf8().constData(), CAMEL_STORE_FOLDER_NONE, cancellable, error);
    }));
}

// A mailbox that another program deletes and makes anew numbers its letters from the beginning again. So what tells the two apart stands
// behind each number: "17-1767292800". It is in the library's index, the second number of what only the provider understands.
static QString signOf(CamelStore *store, const QString &mailbox)
{
    if (QByteArray(camel_service_get_provider(CAMEL_SERVICE(store))->protocol) != "imapx")
        return {}; // others never give a number twice
    // Stays empty if the index doesn't have the mailbox yet, and then the sign is empty as well.
    CamelFIRecord record{};
    camel_db_read_folder_info_record(camel_store_get_db(store), mailbox.toUtf8().constData(), &record, nullptr);
    // The name was allocated along with the rest and isn't needed; taken() sees to the other
    // string.
    g_free(record.folder_name);
    const QString kept = taken(record.bdata);
    // Sections are counted from 0, so of "3 1767292800 40" the one numbered 1 is 1767292800, and
    // the sign is "-1767292800".
    return kept.isEmpty() ? kept : '-' + kept.section(' ', 1, 1);
}

static QString signOf(const Folder &folder)
{
    return signOf(camel_folder_get_parent_store(folder.get()), QString::fromUtf8(camel_folder_get_full_name(folder.get())));
}

Folder EvolutionMail::folder(const MailAccount &account, const QString &mailbox, bool refreshed)
{
    const Store store = this->store(account);
    // What the mailbox was called when it was last read has to be found out before the refresh,
    // which overwrites it in the index. The memory goes first; the index serves for the first
    // reading since the program began.
    const QString place = account.id + '/' + mailbox, sign = post_.sign(place).value_or(signOf(store.get(), mailbox));
    Folder folder;
    try {
        folder = open(store, account, mailbox);
    } catch (const GLibFailure &failure) {
        // Other errors wouldn't go away with a second try. A second failure goes to the caller.
        if (!failure.is(CAMEL_STORE_ERROR, CAMEL_STORE_ERROR_NO_FOLDER))
            throw;
        // Called only for its effect: the store learns anew which mailboxes its server has.
        tree(store, account); // it may be there since the last look
        folder = open(store, account, mailbox);
    }
    if (refreshed) {
        CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
        // Flags that were changed here and that the server hasn't heard of, for example the marks
        // that takeOut() had to leave in the saved index. They are sent without removing anything.
        const std::shared_ptr<GPtrArray> untold(camel_folder_summary_get_changed(summary), camel_folder_summary_free_array);
        if (untold && untold->len > 0) // since its server didn't answer
            synchronize(folder, account.name, false, work_);
        // Asked before the refresh fills the index, or no mailbox would ever look new.
        const bool isNew = camel_folder_summary_count(summary) == 0;
        refresh(folder, account.name);
        // If it was "-1767292800" and is "-1767300000" now, another mailbox has taken the name:
        // the index is emptied and filled again. Without an earlier sign there is nothing to
        // compare, and the index stays.
        const QString now = signOf(folder);
        if (!sign.isEmpty() && now != sign) { // the library would go on showing the heads of the letters that were there before
            camel_folder_summary_clear(summary, nullptr);
            refresh(folder, account.name);
        }
        // Only after all of that has succeeded. If a refresh throws, the old sign stays in memory,
        // and the next call compares again.
        post_.keepSign(place, now);
        if (isNew && camel_folder_summary_count(summary) > 0)
            refresh(folder, account.name); // it looks through all of a new mailbox twice: the next call shouldn't wait for that
    }
    return folder;
}

QList<Mailbox> EvolutionMail::mailboxes(const MailAccount &account, bool counted)
{
    const std::shared_ptr<CamelFolderInfo> tree = this->tree(store(account), account);
    QList<Mailbox> mailboxes;
    // Counting opens and refreshes one mailbox after another. When the minute is over, the
    // remaining ones are still listed, but without a count.
    const BootClock::time_point end = BootClock::now() + std::chrono::seconds(60);
    // A std::function, because it calls itself for the children. Siblings hang together by `next`,
    // the first child by `child`.
    const std::function<void(const CamelFolderInfo *)> add = [&](const CamelFolderInfo *info) {
        for (; info; info = info->next) {
            const QString path = QString::fromUtf8(info->full_name);
            // What lies below such a folder is skipped along with it.
            if (path.startsWith(".#"))
                continue; // the library's own
            Mailbox mailbox{.path = path};
            // How many are unread is known only of a mailbox that was looked into.
            if (counted && !(info->flags & CAMEL_FOLDER_NOSELECT) && BootClock::now() < end) {
                // A mailbox that can't be read is listed without a count, and the others go on.
                // Only when the work itself is over does this end everything.
                try {
                    const Folder folder = this->folder(account, path);
                    mailbox.unread = camel_folder_summary_get_unread_count(camel_folder_get_folder_summary(folder.get()));
                } catch (const Failure &) {
                    work_.throwIfOver();
                }
            } else if (info->flags & CAMEL_FOLDER_NOSELECT) {
                // It can't hold any letters. create() relies on this: if nothing is counted, only
                // such mailboxes have a value here at all.
                mailbox.unread = 0;
            }
            mailboxes.append(mailbox);
            add(info->child);
        }
    };
    add(tree.get());
    return mailboxes;
}

static QByteArray quoted(QString text)
{
    // The backslashes go first, or those put before the quotation marks would be doubled in turn.
    // The text can then stand as one string in a search expression, whatever is in it.
    return '"' + text.replace('\\', "\\\\").replace('"', "\\\"").toUtf8() + '"';
}

static gint64 dateOf(gint64 arrived, gint64 sent)
{
    // The same choice as in headOf(), but with 0 where no date is known, so that such letters come
    // last.
    return arrived > 0 ? arrived : std::max<gint64>(0, sent);
}

static NewestFirst sorted(std::vector<Dated> letters)
{
    // Newest first. On the same date the longer number goes first and then the greater one, so
    // "10" stands before "9", which comparing text alone would turn round. The tuple only refers
    // to the number and doesn't copy it.
    std::ranges::sort(letters, std::ranges::greater(), [](const Dated &letter) {
        return std::tuple<gint64, qsizetype, const QByteArray &>(letter.date, letter.number.size(), letter.number);
    });
    return std::make_shared<const std::vector<Dated>>(std::move(letters));
}

static std::vector<Dated> dated(const Folder &folder, const GPtrArray *numbers)
{
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    if (numbers->len > manyLetters) // one by one they would be read from the disk
        camel_folder_summary_prepare_fetch_all(summary, nullptr);
    std::vector<Dated> letters;
    letters.reserve(numbers->len);
    for (guint at = 0; at < numbers->len; ++at) {
        const auto *number = static_cast<const char *>(numbers->pdata[at]);
        // Letters marked as deleted are on their way out and don't count. One that has gone
        // meanwhile is skipped here or by the check below.
        if (camel_folder_summary_get_info_flags(summary, number) & CAMEL_MESSAGE_DELETED)
            continue;
        if (const auto info = held(camel_folder_summary_get(summary, number)))
            letters.push_back(
                {dateOf(camel_message_info_get_date_received(info.get()), camel_message_info_get_date_sent(info.get())), number});
    }
    return letters;
}

// The same of all its letters, from the library's index on the disk: none stays in memory.
static std::vector<Dated> indexed(const Folder &folder)
{
    std::vector<Dated> letters;
    // Called for each row. A plain function pointer is wanted, so the list comes in as data
    // instead of being captured.
    const CamelDBSelectCB take = [](gpointer letters, gint count, gchar **values, gchar **names) {
        const auto value = [&](const char *name) {
            // Columns are found by their name and not by their place. One that isn't there gives
            // null, which number() reads as 0.
            const auto *found = std::find_if(names, names + count, [&](const char *each) { return std::strcmp(each, name) == 0; });
            return found == names + count ? nullptr : values[found - names];
        };
        const auto number = [&](const char *name) { return QByteArrayView(value(name)).toLongLong(); };
        static_cast<std::vector<Dated> *>(letters)->push_back({dateOf(number("dreceived"), number("dsent")), value("uid")});
        // Anything else would end the reading of the rows.
        return 0;
    };
    CamelStore *store = camel_folder_get_parent_store(folder.get());
    camel_db_read_message_info_records(camel_store_get_db(store), camel_folder_get_full_name(folder.get()), &letters, take, nullptr);
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    // The flags are asked of the open summary and not of the row.
    std::erase_if(letters, [&](const Dated &letter) { // or gone, which gives all flags
        return camel_folder_summary_get_info_flags(summary, letter.number.constData()) & CAMEL_MESSAGE_DELETED;
    });
    return letters;
}

NewestFirst EvolutionMail::found(const Folder &folder, const LetterQuery &query, const QString &account) const
{
    // For unread letters with "tax" in them, the parts make (match-all (and (not (system-flag
    // "Seen")) (or (header-contains "Subject" "tax") (header-contains "From" "tax")))). letters()
    // comes here only if at least one of the two conditions is set.
    QByteArray wanted;
    if (query.unreadOnly)
        wanted += " (not (system-flag \"Seen\"))";
    if (!query.search.isEmpty())
        wanted +=
            " (or (header-contains \"Subject\" " + quoted(query.search) + ") (header-contains \"From\" " + quoted(query.search) + "))";
    // The result has to be given back to the folder that made it, so the deleter holds the folder
    // until then.
    const std::shared_ptr<GPtrArray> numbers(must(account,
                                                 [&](auto *cancellable, auto **error) {
                                                     return camel_folder_search_by_expression(
                                                         folder.get(), ("(match-all (and" + wanted + "))").constData(), cancellable, error);
                                                 }),
        [folder](GPtrArray *it) { camel_folder_search_free(folder.get(), it); });
    return sorted(dated(folder, numbers.get()));
}

// All letters of a mailbox that was refreshed just now.
NewestFirst EvolutionMail::all(Folder &folder, const MailAccount &account, const QString &mailbox)
{
    if (const NewestFirst known = post_.sorted(folder))
        return known;
    // It is opened anew, without what the refresh has loaded.
    const guint count = camel_folder_summary_count(camel_folder_get_folder_summary(folder.get()));
    // Both holds have to go, Post's and the caller's: as long as one is left, the store would
    // return the same open folder with everything still loaded.
    post_.forget(folder);
    folder.reset();
    folder = open(store(account), account, mailbox);
    CamelFolderSummary *summary = camel_folder_get_folder_summary(folder.get());
    if (camel_folder_summary_count(summary) != count)
        refresh(folder, account.name); // a full disk has kept nothing of it

    Sorted now{.folder = folder};
    // Before the index is read: a letter that comes in between then marks the new list as old
    // instead of being missed.
    watch(now);
    std::vector<Dated> letters = indexed(folder);
    // The rows without the deleted ones, plus the deleted ones, must make up the whole: 950 and 50
    // for a mailbox of 1000. If they don't, the index on the disk is behind the summary, and the
    // list is made from the summary instead.
    if (letters.size() + camel_folder_summary_get_deleted_count(summary) != camel_folder_summary_count(summary)) {
        const std::shared_ptr<GPtrArray> numbers(camel_folder_summary_get_array(summary), camel_folder_summary_free_array);
        letters = dated(folder, numbers.get());
    }
    now.letters = sorted(std::move(letters));
    post_.keep(now);
    return now.letters;
}

MailStore::Letters EvolutionMail::letters(const MailAccount &account, const QString &mailbox, const LetterQuery &query)
{
    Folder folder = this->folder(account, mailbox);
    const QString sign = signOf(folder);
    const NewestFirst found =
        query.unreadOnly || !query.search.isEmpty() ? this->found(folder, query, account.name) : all(folder, account, mailbox);
    // Counts everything that was found, also what the limit below leaves out.
    Letters letters{.total = qsizetype(found->size())};
    for (const Dated &each : *found | std::views::take(query.limit)) {
        const auto info = held(camel_folder_get_message_info(folder.get(), each.number.constData()));
        // It has gone since the list was made. So there may be fewer letters than the limit
        // allows, even if there are more in the mailbox.
        if (!info)
            continue;
        Letter letter = headOf(info.get());
        // For a few words, no large attachment is fetched.
        if (query.withText && camel_message_info_get_size(info.get()) < 1'000'000) {
            // If its text can't be read, the letter is listed with its head alone, unless the work
            // as a whole is over.
            try {
                const Letter whole = read(folder, letter.number, account.name);
                letter.text = whole.text;
                letter.isHTML = whole.isHTML;
            } catch (const Failure &) {
                work_.throwIfOver();
            }
        }
        // Only now, since read() above needs the library's own number.
        letter.number += sign;
        letters.newest.append(letter);
    }
    return letters;
}

// The cast matters: 2 shifted by 30 is 2147483648, one more than an int can hold.
static constexpr size_t mostStack = size_t(2) << 30; // only what is used of it takes memory

// Does it on a thread with a stack of that size.
static void withStack(size_t size, const std::function<void()> &body)
{
    // An exception must not leave the thread's function. It is kept here and thrown again by the
    // caller's thread after the join.
    std::exception_ptr trouble;
    const std::function<void()> run = [&] {
        try {
            body();
        } catch (...) {
            trouble = std::current_exception();
        }
    };
    // Without captures, so that it can be passed as a C function. It may use the caller's
    // variables through `run`, because the caller waits in the join until it is done.
    const auto begin = [](void *run) -> void * {
        (*static_cast<const std::function<void()> *>(run))();
        return nullptr;
    };
    pthread_attr_t attributes;
    ::pthread_attr_init(&attributes);
    ::pthread_attr_setstacksize(&attributes, size);
    pthread_t thread;
    // pthread_create() returns its error and doesn't set errno. The const is cast away only to fit
    // the parameter, and `begin` puts it back.
    const int error = ::pthread_create(&thread, &attributes, begin, const_cast<std::function<void()> *>(&run));
    ::pthread_attr_destroy(&attributes);
    if (error)
        throw Failure("There's too little memory for a message of this size.");
    ::pthread_join(thread, nullptr);
    if (trouble)
        std::rethrow_exception(trouble);
}

// The library calls itself for each part within a part. With some ten thousand of them, a stranger's letter would end the program.
Letter EvolutionMail::read(const Folder &folder, const QString &number, const QString &account) const
{
    static constexpr size_t largestSafe = 200'000;
    const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
    // A letter that the index doesn't have counts as small, and takenApart() then finds out
    // whether it can be fetched.
    const size_t size = info ? camel_message_info_get_size(info.get()) : 0;
    if (size < largestSafe)
        return takenApart(folder, number, account);
    Letter letter;
    // Forty bytes of stack for each byte of the letter: 200,000 bytes get 8,000,000, and from
    // 53,687,092 bytes on the limit of 2 GiB applies.
    withStack(std::min(size * 40, mostStack), [&] { letter = takenApart(folder, number, account); });
    return letter;
}

Letter EvolutionMail::takenApart(const Folder &folder, const QString &number, const QString &account) const
{
    const auto message = held(must(account, [&](auto *cancellable, auto **error) {
        return camel_folder_get_message_sync(folder.get(), number.toUtf8().constData(), cancellable, error);
    }));
    const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
    // If the letter has left the index while it was fetched, the head has only the number, and the
    // rest comes from the message.
    Letter letter = info ? headOf(info.get()) : Letter{.number = number};
    letter.to = addressesIn(camel_mime_message_get_recipients(message.get(), CAMEL_RECIPIENT_TYPE_TO));
    letter.cc = addressesIn(camel_mime_message_get_recipients(message.get(), CAMEL_RECIPIENT_TYPE_CC));
    // A message is itself the outermost part, so its body is read like any part within it.
    readPart(CAMEL_MIME_PART(message.get()), letter, work_);
    return letter;
}

// As deleted, which is how a letter goes that another server has taken.
static bool isMarked(const Folder &folder, const QString &number)
{
    return camel_folder_get_message_flags(folder.get(), number.toUtf8().constData()) & CAMEL_MESSAGE_DELETED;
}

static bool isGone(const Folder &folder, const QString &number)
{
    return !held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData())) || isMarked(folder, number);
}

// Takes out of the list what no letter is called any more, and leaves the others by the library's own numbers.
static MailStore::Troubles missing(const Folder &folder, QStringList &numbers)
{
    const QString sign = signOf(folder);
    MailStore::Troubles missing;
    QStringList there;
    for (const QString &number : numbers) {
        // With the sign "-1767292800", the number "17-1767292800" becomes "17". A number with
        // another sign is from an earlier mailbox of the same name; its digits aren't looked up,
        // or they could hit a different letter.
        const QString own = number.endsWith(sign) ? number.chopped(sign.size()) : "";
        if (isGone(folder, own))
            missing.insert(number, "there's no such message any more.");
        else
            there.append(own);
    }
    // From here on the caller's list has the library's own numbers, while the troubles are listed
    // under those that came in. Who reports on a letter later has to add the sign again.
    numbers = there;
    return missing;
}

Letter EvolutionMail::letter(const MailAccount &account, const QString &mailbox, const QString &number)
{
    const Folder folder = this->folder(account, mailbox);
    // A list of one, so that missing() can check it and take off the sign.
    QStringList numbers{number};
    if (!missing(folder, numbers).isEmpty())
        throw Failure("There's no such message in " + mailbox + " any more.");
    return read(folder, numbers.first(), account.name);
}

// With `expunged`, the server removes all letters of the mailbox that are marked as deleted, no
// matter who has marked them. takeOut() decides when that may be.
void EvolutionMail::synchronize(const Folder &folder, const QString &account, bool expunged, const GLibWork &work) const
{
    must(
        account, [&](auto *cancellable, auto **error) { return camel_folder_synchronize_sync(folder.get(), expunged, cancellable, error); },
        work);
}

// Gives why some haven't arrived, by the library's own numbers. To another server they go one by one, and each is marked as deleted here
// when it is there: so it is known of every letter, whatever comes between.
MailStore::Troubles EvolutionMail::transfer(
    const MailAccount &account, const Folder &from, const QStringList &numbers, const MailAccount &other, const Folder &to) const
{
    const bool isWithin = account.id == other.id; // the server does it
    const QString names = isWithin ? account.name : account.name + " or " + other.name;
    const QString doubt = " Whether it has arrived isn't certain: look in " + QString::fromUtf8(camel_folder_get_full_name(to.get())) +
        " of " + other.name + " before moving it again.";
    Troubles troubles;
    const auto fail = [&](const QStringList &letters, const QString &reason) {
        for (const QString &number : letters)
            troubles.insert(number, reason);
    };
    // How many letters have been tried, the current one included. If the connection fails, the
    // outer handler reports only those after it and doesn't overwrite its own reason.
    qsizetype begun = 0;
    try {
        while (begun < numbers.size()) {
            // Asked between two loads. A Cancelled isn't caught in here but goes on to move(),
            // which tidies up first.
            work_.throwIfOver();
            // Within an account all go in one call. To another one a load is a single letter, so
            // isMarked() can tell about each of them.
            const QStringList load = isWithin ? numbers : numbers.mid(begun, 1);
            begun += load.size();
            const std::shared_ptr<GPtrArray> moved(g_ptr_array_new_with_free_func(g_free), g_ptr_array_unref);
            for (const QString &number : load)
                g_ptr_array_add(moved.get(), g_strdup(number.toUtf8().constData()));
            const auto move = [&](auto *cancellable, auto **error) {
                // The flag asks for the originals to be deleted. The new numbers aren't asked for.
                return camel_folder_transfer_messages_to_sync(from.get(), moved.get(), to.get(), true, nullptr, cancellable, error);
            };
            try {
                int tries = 0; // the library passes over a letter that somebody else is reading
                do
                    work_.finishing([&](const GLibWork &work) { must(names, move, work); });
                while (!isWithin && !isMarked(from, load.first()) && ++tries < 5);
                // A try that succeeds ends the loop before it is counted, so 5 is reached only if
                // the fifth has left the letter unmarked too.
                if (tries == 5)
                    fail(load, "It couldn't be read. Try again later.");
            } catch (const Failure &failure) {
                if (!isWithin && isMarked(from, load.first()))
                    continue; // it has arrived just in time
                const auto *reason = dynamic_cast<const GLibFailure *>(&failure);
                // Here the library itself has said no to this letter, so it hasn't arrived and
                // others may still get through: the loop goes on. After any other error the
                // connection is doubtful and the rest is given up.
                const bool isRefused = reason && (reason->domain == CAMEL_ERROR || reason->domain == CAMEL_FOLDER_ERROR);
                fail(load, failure.message() + (isRefused || isWithin ? "" : doubt));
                if (!isRefused)
                    throw;
            }
        }
    } catch (const Failure &failure) {
        fail(numbers.mid(begun), failure.message());
    }
    return troubles;
}

// Takes those of the letters out of their mailbox that are marked because they have arrived elsewhere. Says whether its server knows of
// them by now.
bool EvolutionMail::takeOut(const Folder &folder, const QStringList &numbers, const QString &account, bool isTrash) const
{
    return work_.finishing([&](const GLibWork &work) {
        // Set as soon as the first synchronization is through. If the refresh or the removal fails
        // after that, the server knows of the marks all the same.
        bool isTold = false;
        try {
            synchronize(folder, account, false, work);
            isTold = true;
            // Tidying up would take with them what others have marked, also since the work began.
            refresh(folder, account, work);
            // The refresh has brought the marks of other programs. If 3 of ours are marked and 4
            // altogether, nothing is removed and ours stay marked. In the trash it is never done.
            const auto marked = std::ranges::count_if(numbers, [&](const QString &number) { return isMarked(folder, number); });
            if (marked > 0 && marked == camel_folder_get_deleted_message_count(folder.get()) && !isTrash)
                synchronize(folder, account, true, work);
        } catch (const Failure &) {
            camel_folder_summary_save(camel_folder_get_folder_summary(folder.get()), nullptr); // `folder` tells it later
        }
        return isTold;
    });
}

MailStore::Troubles EvolutionMail::move(
    const MailAccount &account, const QString &mailbox, const QStringList &numbers, const MailAccount &to, const QString &toMailbox)
{
    if (account.id == to.id && mailbox == toMailbox)
        throw Failure("It is in " + mailbox + " already.");
    const Folder from = folder(account, mailbox), target = folder(to, toMailbox, false);
    // An account without a known trash gives nothing, which equals no mailbox.
    const bool isTrash = mailbox == trash(account);
    const QString sign = signOf(from);
    QStringList there = numbers;
    Troubles troubles = missing(from, there);
    if (there.isEmpty())
        return troubles;
    Troubles failed;
    // Fills `failed` also from the other thread, as withStack() returns only when that has ended.
    const auto transfer = [&] { failed = this->transfer(account, from, there, to, target); };
    try {
        // To another server the letter passes through this program and may be taken apart on the
        // way, so it gets the large stack. Within an account the server does the work.
        account.id == to.id ? transfer() : withStack(mostStack, transfer);
    } catch (const Cancelled &) {
        // Some letters may have arrived before the stop. Their old copies still have to go, or
        // they would be there twice.
        takeOut(from, there, account.name, isTrash);
        throw;
    }
    const bool isTold = takeOut(from, there, account.name, isTrash);
    for (const QString &number : there) {
        if (!failed.contains(number)) {
            if (!isTold && isMarked(from, number))
                troubles.insert(
                    number + sign, "it has arrived, but its old copy stays until the mail server of " + account.name + " answers again.");
        } else if (account.id != to.id || !isGone(from, number)) { // else the server has moved it all the same
            // The number gets its sign back, so that the caller knows it again. For another server
            // a failure is always reported, since a missing original doesn't prove an arrival.
            troubles.insert(number + sign, failed.value(number));
        }
    }
    return troubles;
}

MailStore::Troubles EvolutionMail::mark(
    const MailAccount &account, const QString &mailbox, const QStringList &numbers, std::optional<bool> read, std::optional<bool> flagged)
{
    const Folder folder = this->folder(account, mailbox);
    QStringList there = numbers;
    const Troubles missing = ::missing(folder, there);
    // The mask says which flags are to change, the set to what. With read = false and nothing for
    // flagged, the mask has only SEEN and the set is 0: the letter becomes unread, and its flag
    // stays as it is.
    const guint32 mask = bool(read) * CAMEL_MESSAGE_SEEN | bool(flagged) * CAMEL_MESSAGE_FLAGGED;
    const guint32 set = (read == true) * CAMEL_MESSAGE_SEEN | (flagged == true) * CAMEL_MESSAGE_FLAGGED;
    QHash<QString, guint32> before;
    for (const QString &number : there) {
        const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData()));
        // Noted before the change, so that it can be undone if the server doesn't take it.
        before.insert(number, camel_message_info_get_flags(info.get()));
        camel_message_info_set_flags(info.get(), mask, set);
    }
    try {
        must(account.name,
            [&](auto *cancellable, auto **error) { return camel_folder_synchronize_sync(folder.get(), false, cancellable, error); });
    } catch (...) {
        // Only the flags of the mask are put back; others that have changed meanwhile stay.
        for (const auto &[number, flags] : before.asKeyValueRange()) // or a later call would still do it
            if (const auto info = held(camel_folder_get_message_info(folder.get(), number.toUtf8().constData())))
                camel_message_info_set_flags(info.get(), mask, flags);
        throw;
    }
    return missing;
}

// The mailboxes that the server itself uses for something, by what they are for.
QHash<QString, QString> EvolutionMail::usualMailboxes(const MailAccount &account)
{
    const Store store = this->store(account);
    GHashTable *found = nullptr;
    // The library may succeed and still find nothing. Then the table stays null and the answer is
    // empty.
    must(account.name,
        [&](auto *cancellable, auto **error) { return camel_store_initial_setup_sync(store.get(), &found, cancellable, error); });
    QHash<QString, QString> mailboxes;
    if (!found)
        return mailboxes;
    GHashTableIter each;
    gpointer key, value;
    g_hash_table_iter_init(&each, found);
    while (g_hash_table_iter_next(&each, &key, &value))
        mailboxes.insert(QString::fromUtf8(static_cast<char *>(key)), QString::fromUtf8(static_cast<char *>(value)));
    g_hash_table_unref(found);
    return mailboxes;
}

std::optional<QString> EvolutionMail::trash(const MailAccount &account)
{
    const Store store = this->store(account);
    // Without this flag the store has a real trash that can be opened. With it, what the library
    // calls the trash only gathers marked letters, so the server's own is looked up among the
    // usual mailboxes.
    if (!(camel_store_get_flags(store.get()) & CAMEL_STORE_VTRASH)) {
        const Folder trash = held(must(account.name,
            [&](auto *cancellable, auto **error) { return camel_store_get_trash_folder_sync(store.get(), cancellable, error); }));
        return QString::fromUtf8(camel_folder_get_full_name(trash.get()));
    }
    const QString path = usualMailboxes(account).value("Backend:Imapx Backend:real-trash-path:s");
    return path.isEmpty() ? std::nullopt : std::optional(path);
}

void EvolutionMail::create(const MailAccount &account, const QString &mailbox)
{
    const Store store = this->store(account);
    QString parent;
    QSet<QString> known, bare; // which can't hold letters themselves
    for (const Mailbox &there : mailboxes(account, false)) {
        known.insert(there.path);
        // Asks whether there is a count, not whether it is above zero. As nothing was counted,
        // only the mailboxes that can't hold letters have one.
        if (there.unread)
            bare.insert(there.path);
    }
    // From the top down, so that each parent exists before its child. "Work//Bills" is the same as
    // "Work/Bills".
    for (const QString &name : mailbox.split('/', Qt::SkipEmptyParts)) {
        const QString path = parent.isEmpty() ? name : parent + '/' + name;
        // The library makes nothing inside a bare one, but moves what was made elsewhere there.
        const bool moves = bare.contains(parent);
        // If "Work" is bare, "Work/Bills" is first made as "Work-Bills" at the top and then
        // renamed to its real path. Otherwise it is made as "Bills" inside "Work".
        const QByteArray first = (moves ? QString(path).replace('/', '-') : name).toUtf8(), in = moves ? "" : parent.toUtf8();
        // What is there already is passed over, so a path that exists in full changes nothing and
        // is no error.
        if (!known.contains(path)) {
            const std::shared_ptr<CamelFolderInfo> made(must(account.name,
                                                            [&](auto *cancellable, auto **error) {
                                                                return camel_store_create_folder_sync(store.get(),
                                                                    in.isEmpty() ? nullptr : in.constData(), first.constData(), cancellable,
                                                                    error);
                                                            }),
                camel_folder_info_free);
            if (moves)
                must(account.name, [&](auto *cancellable, auto **error) {
                    return camel_store_rename_folder_sync(store.get(), first.constData(), path.toUtf8().constData(), cancellable, error);
                });
        }
        parent = path;
    }
}

// The one that writes from the address, or the user's usual one.
std::shared_ptr<ESource> EvolutionMail::identity(const std::optional<QString> &address) const
{
    // Without an address the desktop's default identity writes, and only if there is none does
    // this fail.
    if (!address) {
        if (const auto usual = held(e_source_registry_ref_default_mail_identity(sources_.registry.get())))
            return usual;
        throw Failure("No account can send. The user can set one up in Evolution, or under Online Accounts in the desktop's settings.");
    }
    GList *found = e_source_registry_list_enabled(sources_.registry.get(), E_SOURCE_EXTENSION_MAIL_IDENTITY);
    std::shared_ptr<ESource> identity;
    QStringList addresses;
    for (GList *at = found; at; at = at->next) {
        auto *source = static_cast<ESource *>(at->data);
        auto *extension = static_cast<ESourceMailIdentity *>(e_source_get_extension(source, E_SOURCE_EXTENSION_MAIL_IDENTITY));
        // An identity's own address and its aliases count alike. All are collected, so that the
        // error below can name them.
        QStringList own{taken(e_source_mail_identity_dup_address(extension))};
        if (GHashTable *others = e_source_mail_identity_get_aliases_as_hash_table(extension)) {
            GHashTableIter each;
            gpointer key;
            g_hash_table_iter_init(&each, others);
            while (g_hash_table_iter_next(&each, &key, nullptr))
                own.append(QString::fromUtf8(static_cast<char *>(key)));
            g_hash_table_destroy(others);
        }
        // Upper and lower case don't matter. The search goes on after a hit, so if two identities
        // share the address, the later one is taken.
        if (own.contains(*address, Qt::CaseInsensitive))
            identity = held(static_cast<ESource *>(g_object_ref(source)));
        addresses += own;
    }
    g_list_free_full(found, g_object_unref);
    // Identities without an address would leave gaps in the list that the user is shown.
    addresses.removeAll("");
    if (!identity)
        throw Failure("No account sends from " + *address + ". The addresses: " + addresses.join(", ") + '.');
    return identity;
}

// Puts what was sent into the sender's mailbox for it. Gives nothing if that worked or isn't
// needed, and otherwise the reason: a Failure here must not look as if the letter itself hadn't
// gone out.
QString EvolutionMail::keepCopy(CamelMimeMessage *message, ESource *identity)
{
    try {
        for (const MailAccount &account : accounts()) {
            const auto source = sources_.source(account.id);
            auto *extension = static_cast<ESourceMailAccount *>(e_source_get_extension(source.get(), E_SOURCE_EXTENSION_MAIL_ACCOUNT));
            // The account is the one that names this identity. This is asked before store(), so no
            // other account is connected for it.
            if (taken(e_source_mail_account_dup_identity_uid(extension)).toUtf8() != e_source_get_uid(identity))
                continue;
            const auto host = held(camel_service_ref_settings(CAMEL_SERVICE(store(account).get())));
            if (CAMEL_IS_NETWORK_SETTINGS(host.get()) &&
                taken(camel_network_settings_dup_host(CAMEL_NETWORK_SETTINGS(host.get()))).endsWith("gmail.com"))
                return {}; // it keeps one itself
            const QString sent = usualMailboxes(account).value(CAMEL_STORE_SETUP_SENT_FOLDER);
            if (sent.isEmpty())
                return account.name + " has no mailbox for sent messages.";
            const Folder folder = this->folder(account, sent, false);
            const auto info = held(camel_message_info_new(nullptr));
            // The user has written it, so it shouldn't turn up as unread.
            camel_message_info_set_flags(info.get(), CAMEL_MESSAGE_SEEN, CAMEL_MESSAGE_SEEN);
            must(account.name, [&](auto *cancellable, auto **error) {
                return camel_folder_append_message_sync(folder.get(), message, info.get(), nullptr, cancellable, error);
            });
            return {};
        }
        return "its account keeps no messages.";
    } catch (const Failure &failure) {
        return failure.message();
    } catch (const Cancelled &) {
        return "it was stopped."; // the letter is on its way all the same
    }
}

QString EvolutionMail::send(const NewLetter &letter)
{
    const auto identity = this->identity(letter.from);
    auto *writer = static_cast<ESourceMailIdentity *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_IDENTITY));
    // If an alias was asked for, it stays the sender, and not the identity's main address.
    const QString own = letter.from.value_or(taken(e_source_mail_identity_dup_address(writer)));

    // A line end in a head would make what follows a head of its own.
    const auto from = held(camel_internet_address_new()), everybody = held(camel_internet_address_new());
    camel_internet_address_add(from.get(), taken(e_source_mail_identity_dup_name(writer)).simplified().toUtf8().constData(),
        own.simplified().toUtf8().constData());
    const auto message = held(camel_mime_message_new());
    for (const auto &[addresses, kind] :
        {std::pair(letter.to, CAMEL_RECIPIENT_TYPE_TO), {letter.cc, CAMEL_RECIPIENT_TYPE_CC}, {letter.bcc, nullptr}}) {
        const auto list = held(camel_internet_address_new());
        for (const QString &address : addresses)
            if (camel_address_decode(CAMEL_ADDRESS(list.get()), address.simplified().toUtf8().constData()) != 1)
                throw Failure(address + " isn't an email address.");
        camel_address_cat(CAMEL_ADDRESS(everybody.get()), CAMEL_ADDRESS(list.get()));
        if (kind && !addresses.isEmpty())
            camel_mime_message_set_recipients(message.get(), kind, list.get());
    }
    camel_mime_message_set_from(message.get(), from.get());
    camel_mime_message_set_subject(message.get(), letter.subject.simplified().toUtf8().constData());
    camel_mime_message_set_date(message.get(), CAMEL_MESSAGE_DATE_CURRENT, 0);
    // Without an id of ours the library makes one up.
    camel_mime_message_set_message_id(message.get(), nullptr);
    const QByteArray text = letter.text.toUtf8();
    camel_mime_part_set_content(CAMEL_MIME_PART(message.get()), text.constData(), text.size(), "text/plain; charset=utf-8");
    // Keeps the lines short and within ASCII, whatever the text contains.
    camel_mime_part_set_encoding(CAMEL_MIME_PART(message.get()), CAMEL_TRANSFER_ENCODING_QUOTEDPRINTABLE);

    auto *submission = static_cast<ESourceMailSubmission *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_SUBMISSION));
    const QString transport = taken(e_source_mail_submission_dup_transport_uid(submission));
    // Before service(), as that may replace the service while somebody else is sending with it. If
    // connecting fails, the turn ends with this variable.
    std::shared_ptr<void> turn = post_.turn(transport, work_);
    const auto service = post_.service(transport, E_SOURCE_EXTENSION_MAIL_TRANSPORT, CAMEL_PROVIDER_TRANSPORT, sources_);
    must(own, [&](auto *cancellable, auto **error) { return camel_service_connect_sync(service.get(), cancellable, error); });
    // isKept is set if the transport has stored the sent letter itself, and then no copy is made.
    // isSent outlives the call, so that a stop or an error that comes after the sending can be
    // told from one before it.
    gboolean isKept = false, isSent = false;
    // Disconnects while the turn is still held and only then lets the next one in, or it would cut
    // off that one's connection.
    const auto leave = [&] {
        camel_service_disconnect_sync(service.get(), true, work_.cancellable(), nullptr);
        turn.reset();
    };
    try {
        must(own, [&](auto *cancellable, auto **error) {
            isSent = camel_transport_send_to_sync(CAMEL_TRANSPORT(service.get()), message.get(), CAMEL_ADDRESS(from.get()),
                CAMEL_ADDRESS(everybody.get()), &isKept, cancellable, error);
            return isSent;
        });
    } catch (const GLibFailure &failure) {
        leave();
        // The connection broke, perhaps after the server had taken the letter. Other errors are
        // the server's or the library's refusal, and then nothing has gone out. This handler has
        // to stand before that for Failure, which is the more general type.
        if (failure.domain == G_IO_ERROR || failure.domain == G_TLS_ERROR)
            throw Failure(failure.message() + " Whether the message was sent isn't certain: ask the user before sending it again.");
        throw Failure(failure.message() + " Nothing was sent.");
    } catch (const Failure &failure) {
        leave();
        // If the letter is out, the failure is passed over, and what follows still keeps the copy.
        if (!isSent)
            throw Failure(failure.message() + " Whether the message was sent isn't certain: ask the user before sending it again.");
    } catch (const Cancelled &) {
        leave();
        if (!isSent) // else it is on its way, whatever was stopped
            throw;
    }
    leave();
    // An empty answer means that all is done. Anything else says why the letter, though sent, has
    // no copy.
    return isKept ? QString() : keepCopy(message.get(), identity.get());
}

}

// Has C linkage, so that it can be found under its plain name when the library is loaded at run
// time. The caller owns the object and ends the visit by deleting it.
extern "C" Q_DECL_EXPORT MailStore *makeMailStore(const QString &folder, std::stop_token stop)
{
    return new EvolutionMail(folder, stop);
}
