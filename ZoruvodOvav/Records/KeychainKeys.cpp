#include "Platform/Failure.h"
#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/Wait.h"
#include "Platform/Wording.h"
#include "Records/Keys.h"

#undef signals // GLib has members of this name
#include <QStringDecoder>
#include <libsecret/secret.h>

using Table = QMap<QString, QString>;
using Item = std::shared_ptr<SecretItem>;

static const QString allKeys = "all-keys"; // the account of the one item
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
        throw NoKeyring(message + "there is none on this " MACHINE ".");
    const std::shared_ptr<char> remote(g_dbus_error_get_remote_error(error), g_free);
    g_dbus_error_strip_remote_error(error);
    if (QByteArray(remote.get()) == "org.freedesktop.Secret.Error.IsLocked")
        throw Failure(message + isLocked);
    throw Failure(message + QString::fromUtf8(error->message) + ".");
}

// The service's items by account, unlocked if the user agrees.
static QMap<QString, Item> itemsOf(const QString &service)
{
    const std::shared_ptr<GHashTable> attributes(
        secret_attributes_build(schema(), "service", service.toUtf8().constData(), nullptr), g_hash_table_unref);
    const auto flags = SecretSearchFlags(SECRET_SEARCH_ALL | SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS);
    GList *found = ask("give", [&](GCancellable *cancellable, GError **error) {
        return secret_service_search_sync(nullptr, schema(), attributes.get(), flags, cancellable, error);
    });
    QMap<QString, Item> items;
    for (GList *at = found; at; at = at->next) {
        const Item item(static_cast<SecretItem *>(at->data), g_object_unref);
        const std::shared_ptr<GHashTable> facts(secret_item_get_attributes(item.get()), g_hash_table_unref);
        items[QString::fromUtf8(static_cast<const char *>(g_hash_table_lookup(facts.get(), "account")))] = item;
    }
    g_list_free(found);
    return items;
}

static QByteArray contentsOf(const Item &item)
{
    const std::shared_ptr<SecretValue> value(secret_item_get_secret(item.get()), [](auto *it) {
        if (it)
            secret_value_unref(it);
    });
    if (!value)
        throw Failure("The " KEY_KEEPER " didn't give the keys: " + isLocked);
    gsize size = 0;
    const char *bytes = secret_value_get(value.get(), &size);
    return QByteArray(bytes, size);
}

static void remove(const QString &service, const QString &account)
{
    ask("take", [&](GCancellable *cancellable, GError **error) {
        return secret_password_clear_sync(
            schema(), cancellable, error, "service", service.toUtf8().constData(), "account", account.toUtf8().constData(), nullptr);
    });
}

static void write(const Table &keys, const QString &service)
{
    if (keys.isEmpty())
        return remove(service, allKeys);
    const QByteArray text = JsonText::compact(JsonObject::of(keys));
    const Item old = itemsOf(service).value(allKeys);
    ask("take", [&](GCancellable *cancellable, GError **error) {
        if (!old)
            return secret_password_store_sync(schema(), SECRET_COLLECTION_DEFAULT, "harness: keys", text.constData(), cancellable, error,
                "service", service.toUtf8().constData(), "account", allKeys.toUtf8().constData(), nullptr);
        const std::shared_ptr<SecretValue> value(
            secret_value_new(text.constData(), text.size(), "text/plain"), [](auto *it) { secret_value_unref(it); });
        return secret_item_set_secret_sync(old.get(), value.get(), cancellable, error);
    });
}

// Each key once had an item of its own, with its name as the account.
static Table moved(const QMap<QString, Item> &items, const QString &service)
{
    Table keys;
    QStringList accounts;
    for (const auto &[account, item] : items.asKeyValueRange()) {
        QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
        const QString key = decoder(contentsOf(item));
        if (account.isEmpty() || decoder.hasError())
            continue;
        keys[account.toLower()] = key;
        accounts.append(account);
    }
    if (keys.isEmpty())
        return keys;
    try {
        write(keys, service);
        for (const QString &account : accounts)
            remove(service, account);
    } catch (const Failure &) {
        // What is still there is moved next time.
    }
    return keys;
}

static Table read(const QString &service)
{
    const QMap<QString, Item> items = itemsOf(service);
    const Item all = items.value(allKeys);
    if (!all)
        return moved(items, service);
    const std::optional<Table> keys = JsonObject::table(JsonText::read(contentsOf(all)).value_or(Json()));
    if (!keys) // as an empty table it would be overwritten with the next key
        throw Failure("The " KEY_KEEPER " didn't give the keys: what it holds isn't a list of keys.");
    return *keys;
}

// The keyring is asked once for each service; what others change there later isn't seen.
static SerialGate gate; // for everything that asks the keyring
static std::mutex mutex; // for what it gave
static QHash<QString, Table> kept;

static std::optional<Table> keptFor(const QString &service)
{
    const std::lock_guard lock(mutex);
    const auto found = kept.find(service);
    return found == kept.end() ? std::nullopt : std::optional(*found);
}

static void keep(const Table &keys, const QString &service)
{
    const std::lock_guard lock(mutex);
    kept[service] = keys;
}

static Table keysOf(const QString &service)
{
    if (const std::optional<Table> keys = keptFor(service))
        return *keys;
    return gate.run([&] {
        throwIfCancelled();
        if (const std::optional<Table> keys = keptFor(service))
            return *keys; // somebody else asked meanwhile
        const Table keys = read(service);
        keep(keys, service);
        return keys;
    });
}

std::optional<QString> KeychainKeys::key(const QString &name) const
{
    const Table keys = keysOf(service_);
    const auto found = keys.find(name.toLower());
    return found == keys.end() ? std::nullopt : std::optional(*found);
}

void KeychainKeys::set(const std::optional<QString> &key, const QString &name)
{
    gate.run([&] {
        throwIfCancelled();
        Table keys = read(service_);
        if (key)
            keys[name.toLower()] = *key;
        else
            keys.remove(name.toLower());
        write(keys, service_);
        keep(keys, service_);
    });
}

QStringList KeychainKeys::names() const
{
    return keysOf(service_).keys();
}
