#include "Platform/SecretStore.h"

#include "Platform/Wait.h"
#include "Platform/Wording.h"

#undef signals // GLib has members of this name
#include <libsecret/secret.h>

using namespace SecretStore;

static const QString isLocked = "it's locked. Unlock it, and try again.";

static const SecretSchema *schema()
{
    static const SecretSchema *schema = secret_schema_new("org.freedesktop.Secret.Generic", SECRET_SCHEMA_DONT_MATCH_NAME, "service",
        SECRET_SCHEMA_ATTRIBUTE_STRING, "account", SECRET_SCHEMA_ATTRIBUTE_STRING, nullptr);
    return schema;
}

// Calls the keyring and waits for its answer, and so for the user where it asks to be unlocked. `doing` is "give" or "take".
template <class Call>
static auto ask(const QString &doing, Call call)
{
    const std::shared_ptr<GDBusConnection> bus(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr), [](auto *it) { g_clear_object(&it); });
    if (bus)
        g_dbus_connection_set_exit_on_close(bus.get(), false); // or the whole program ends with the bus
    const std::shared_ptr<GCancellable> cancellable(g_cancellable_new(), g_object_unref);
    const std::stop_callback stop(WorkContext::current().stop, [&] { g_cancellable_cancel(cancellable.get()); });
    GError *error = nullptr;
    const auto answer = call(cancellable.get(), &error);
    if (!error)
        return answer;
    const std::shared_ptr<GError> reason(error, g_error_free);
    throwIfCancelled();
    const QString message = "The " KEY_KEEPER " didn't " + doing + " the keys: ";
    if (!bus || g_error_matches(error, G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN))
        throw Missing(message + "there is none on this " MACHINE ". Install one, such as gnome-keyring, and log in again.");
    const std::shared_ptr<char> remote(g_dbus_error_get_remote_error(error), g_free);
    g_dbus_error_strip_remote_error(error);
    if (QByteArray(remote.get()) == "org.freedesktop.Secret.Error.IsLocked")
        throw Failure(message + isLocked);
    throw Failure(message + QString::fromUtf8(error->message) + ".");
}

QMap<QString, Secret> SecretStore::find(const QString &service)
{
    const std::shared_ptr<GHashTable> attributes(
        secret_attributes_build(schema(), "service", service.toUtf8().constData(), nullptr), g_hash_table_unref);
    const auto flags = SecretSearchFlags(SECRET_SEARCH_ALL | SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS);
    GList *found = ask("give", [&](GCancellable *cancellable, GError **error) {
        return secret_service_search_sync(nullptr, schema(), attributes.get(), flags, cancellable, error);
    });
    QMap<QString, Secret> secrets;
    for (GList *at = found; at; at = at->next) {
        const std::shared_ptr<SecretItem> item(static_cast<SecretItem *>(at->data), g_object_unref);
        const std::shared_ptr<GHashTable> facts(secret_item_get_attributes(item.get()), g_hash_table_unref);
        secrets[QString::fromUtf8(static_cast<const char *>(g_hash_table_lookup(facts.get(), "account")))] = Secret(item);
    }
    g_list_free(found);
    return secrets;
}

QByteArray Secret::contents() const
{
    const std::shared_ptr<SecretValue> value(secret_item_get_secret(static_cast<SecretItem *>(item_.get())), [](auto *it) {
        if (it)
            secret_value_unref(it);
    });
    if (!value)
        throw Failure("The " KEY_KEEPER " didn't give the keys: " + isLocked);
    gsize size = 0;
    const char *bytes = secret_value_get(value.get(), &size);
    return QByteArray(bytes, size);
}

void SecretStore::write(const QString &service, const QString &account, const QString &label, const QByteArray &contents)
{
    const Secret old = find(service).value(account);
    ask("take", [&](GCancellable *cancellable, GError **error) {
        if (!old.item_)
            return secret_password_store_sync(schema(), SECRET_COLLECTION_DEFAULT, label.toUtf8().constData(), contents.constData(),
                cancellable, error, "service", service.toUtf8().constData(), "account", account.toUtf8().constData(), nullptr);
        const std::shared_ptr<SecretValue> value(
            secret_value_new(contents.constData(), contents.size(), "text/plain"), [](auto *it) { secret_value_unref(it); });
        return secret_item_set_secret_sync(static_cast<SecretItem *>(old.item_.get()), value.get(), cancellable, error);
    });
}

void SecretStore::remove(const QString &service, const QString &account)
{
    if (!find(service).contains(account))
        return;
    const bool isRemoved = ask("take", [&](GCancellable *cancellable, GError **error) {
        return secret_password_clear_sync(
            schema(), cancellable, error, "service", service.toUtf8().constData(), "account", account.toUtf8().constData(), nullptr);
    });
    if (!isRemoved) // it passes over what is locked
        throw Failure("The " KEY_KEEPER " didn't take the keys: " + isLocked);
}
