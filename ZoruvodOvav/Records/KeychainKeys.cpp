#include "Platform/Failure.h"
#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/SecretStore.h"
#include "Platform/Wait.h"
#include "Platform/Wording.h"
#include "Records/Keys.h"

#include <QStringDecoder>

using Table = QMap<QString, QString>;
using SecretStore::Secret;

static const QString allKeys = "all-keys"; // the account of the one item

static void write(const Table &keys, const QString &service)
{
    if (keys.isEmpty())
        SecretStore::remove(service, allKeys);
    else
        SecretStore::write(service, allKeys, "harness: keys", JsonText::compact(JsonObject::of(keys)));
}

// Each key once had an item of its own, with its name as the account.
static Table moved(const QMap<QString, Secret> &items, const QString &service)
{
    Table keys;
    QStringList accounts;
    for (const auto &[account, item] : items.asKeyValueRange()) {
        QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
        const QString key = decoder(item.contents());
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
            SecretStore::remove(service, account);
    } catch (const Failure &) {
        // What is still there is moved next time.
    }
    return keys;
}

static Table read(const QString &service)
{
    const QMap<QString, Secret> items = SecretStore::find(service);
    const auto all = items.constFind(allKeys);
    if (all == items.cend())
        return moved(items, service);
    const std::optional<Table> keys = JsonObject::table(JsonText::read(all->contents()).value_or(Json()));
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

template <class Work>
static auto inTurn(Work work)
{
    return gate.run([&] {
        throwIfCancelled();
        try {
            return work();
        } catch (const SecretStore::Missing &missing) {
            throw NoKeyring(missing.message());
        }
    });
}

static Table keysOf(const QString &service)
{
    if (const std::optional<Table> keys = keptFor(service))
        return *keys;
    return inTurn([&] {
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
    inTurn([&] {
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
