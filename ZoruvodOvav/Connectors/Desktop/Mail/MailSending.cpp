#include "Connectors/Desktop/Mail/MailSending.h"

// The one that writes from the address, or the user's usual one.
std::shared_ptr<ESource> MailSending::identity(const std::optional<QString> &address) const
{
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
        QStringList own{taken(e_source_mail_identity_dup_address(extension))};
        if (GHashTable *others = e_source_mail_identity_get_aliases_as_hash_table(extension)) {
            GHashTableIter each;
            gpointer key;
            g_hash_table_iter_init(&each, others);
            while (g_hash_table_iter_next(&each, &key, nullptr))
                own.append(QString::fromUtf8(static_cast<char *>(key)));
            g_hash_table_destroy(others);
        }
        if (own.contains(*address, Qt::CaseInsensitive))
            identity = held(static_cast<ESource *>(g_object_ref(source)));
        addresses += own;
    }
    g_list_free_full(found, g_object_unref);
    addresses.removeAll("");
    if (!identity)
        throw Failure("No account sends from " + *address + ". The addresses: " + addresses.join(", ") + '.');
    return identity;
}

static ESourceMailIdentity *writerOf(const std::shared_ptr<ESource> &identity)
{
    return static_cast<ESourceMailIdentity *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_IDENTITY));
}

QString MailSending::usualSender() const
{
    const auto identity = this->identity({});
    return taken(e_source_mail_identity_dup_address(writerOf(identity)));
}

MailSending::Sent MailSending::send(const NewLetter &letter) const
{
    const auto identity = this->identity(letter.from);
    ESourceMailIdentity *writer = writerOf(identity);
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
    camel_mime_message_set_message_id(message.get(), nullptr);
    const QByteArray text = letter.text.toUtf8();
    camel_mime_part_set_content(CAMEL_MIME_PART(message.get()), text.constData(), text.size(), "text/plain; charset=utf-8");
    camel_mime_part_set_encoding(CAMEL_MIME_PART(message.get()), CAMEL_TRANSFER_ENCODING_QUOTEDPRINTABLE);

    auto *submission = static_cast<ESourceMailSubmission *>(e_source_get_extension(identity.get(), E_SOURCE_EXTENSION_MAIL_SUBMISSION));
    const QString transport = taken(e_source_mail_submission_dup_transport_uid(submission));
    std::shared_ptr<void> turn = session_.turn(transport, work_);
    const auto service = session_.service(transport, E_SOURCE_EXTENSION_MAIL_TRANSPORT, CAMEL_PROVIDER_TRANSPORT, sources_);
    must(
        own, [&](auto *cancellable, auto **error) { return camel_service_connect_sync(service.get(), cancellable, error); }, work_);
    gboolean isKept = false, isSent = false;
    const auto leave = [&] {
        camel_service_disconnect_sync(service.get(), true, work_.cancellable(), nullptr);
        turn.reset();
    };
    try {
        must(
            own,
            [&](auto *cancellable, auto **error) {
                isSent = camel_transport_send_to_sync(CAMEL_TRANSPORT(service.get()), message.get(), CAMEL_ADDRESS(from.get()),
                    CAMEL_ADDRESS(everybody.get()), &isKept, cancellable, error);
                return isSent;
            },
            work_);
    } catch (const GLibFailure &failure) {
        leave();
        if (failure.domain == G_IO_ERROR || failure.domain == G_TLS_ERROR)
            throw Failure(failure.message() + " Whether the message was sent isn't certain: ask the user before sending it again.");
        throw Failure(failure.message() + " Nothing was sent.");
    } catch (const Failure &failure) {
        leave();
        if (!isSent)
            throw Failure(failure.message() + " Whether the message was sent isn't certain: ask the user before sending it again.");
    } catch (const Cancelled &) {
        leave();
        if (!isSent) // else it is on its way, whatever was stopped
            throw;
    }
    leave();
    return {message, identity, bool(isKept)};
}
