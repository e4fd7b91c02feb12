#include "Records/Keys.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/Cloud/CloudRouting.h"
#include "Providers/Cloud/CloudValues.h"
#include "Providers/Providers.h"

#include <QFile>

using Table = QMap<QString, QString>;

static Table tableIn(const QString &file)
{
    const auto fail = [&](const QString &reason) { return Failure("Couldn't read " + file + ": " + reason); };
    try {
        const std::optional<QByteArray> text = Files::read(file);
        const std::optional<Table> table = text ? JsonObject::table(JsonText::read(*text).value_or(Json())) : Table();
        if (table)
            return *table;
    } catch (const Failure &reason) {
        throw fail(reason.message());
    }
    throw fail("it isn't a list of keys.");
}

std::optional<QString> FileKeys::key(const QString &name) const
{
    const Table keys = tableIn(file_);
    if (keys.contains(name))
        return keys[name];
    for (const auto &[kept, key] : keys.asKeyValueRange())
        if (kept.compare(name, Qt::CaseInsensitive) == 0)
            return key;
    return {};
}

void FileKeys::set(const std::optional<QString> &key, const QString &name)
{
    Table keys = tableIn(file_);
    keys.removeIf([&](const auto &kept) { return kept.key().compare(name, Qt::CaseInsensitive) == 0; });
    if (key)
        keys[name] = *key;
    Files::write(file_, JsonText::pretty(JsonObject::of(keys)), QFile::ReadOwner | QFile::WriteOwner);
}

QStringList FileKeys::names() const
{
    Table keys = tableIn(file_);
    keys.removeIf([](const auto &kept) { return kept->isEmpty(); });
    return keys.keys();
}

MemoryKeys::MemoryKeys(const QMap<QString, QString> &keys)
{
    for (const auto &[name, key] : keys.asKeyValueRange())
        if (!keys_.contains(name.toLower()))
            keys_[name.toLower()] = key;
}

std::optional<QString> MemoryKeys::key(const QString &name) const
{
    const std::lock_guard lock(mutex_);
    const auto found = keys_.find(name.toLower());
    return found == keys_.end() ? std::nullopt : std::optional(*found);
}

void MemoryKeys::set(const std::optional<QString> &key, const QString &name)
{
    const std::lock_guard lock(mutex_);
    if (key)
        keys_[name.toLower()] = *key;
    else
        keys_.remove(name.toLower());
}

QStringList MemoryKeys::names() const
{
    const std::lock_guard lock(mutex_);
    return keys_.keys();
}

std::optional<QString> Keys::key(const QString &name) const
{
    std::exception_ptr unreadable;
    for (const std::shared_ptr<KeyStore> &store : stores) {
        try {
            if (const std::optional<QString> key = store->key(name); key && !key->isEmpty())
                return key;
        } catch (const Failure &) {
            unreadable = std::current_exception();
        }
    }
    if (unreadable)
        std::rethrow_exception(unreadable);
    return {};
}

void Keys::set(const std::optional<QString> &key, const QString &name) const
{
    if (key && stores.isEmpty())
        throw Failure("There's nowhere to keep keys.");
    for (const std::shared_ptr<KeyStore> &store : key ? stores.mid(0, 1) : stores)
        store->set(key, name);
}

QString Keys::nameFor(const Model &model)
{
    const Provider *provider = Providers::named(model.provider);
    return provider && !provider->keyName().isEmpty() ? provider->keyName() : model.provider;
}

std::optional<QString> Keys::keyFor(const Model &model) const
{
    if (model.isCloud() && !CloudRouting::available(model))
        throw Failure(CloudValues::chosenAddress().isEmpty() ? "Pellar Cloud isn't set up on this computer. Choose another AI."
                                                             : "Enable Pellar Cloud in AIs to use this model.");
    if (model.isCloud() || model.isLocal())
        return {};
    if (const std::optional<QString> found = key(nameFor(model)))
        return found;
    throw MissingKey("There's no " + nameFor(model) + " key, which " + model.name + " needs.");
}

bool Keys::hasKeyFor(const Model &model) const
{
    try {
        keyFor(model);
        return true;
    } catch (const Failure &) {
        return false;
    }
}

std::function<QString(const Model &)> Keys::finder() const
{
    return [keys = *this](const Model &model) { return keys.keyFor(model).value_or(""); };
}
