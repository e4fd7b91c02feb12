#include "AIs/Keys/VendorKeys.h"

#include "AIs/Keys/AppKeys.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"
#include "Providers/ModelListings.h"
#include "Providers/Providers.h"

KeyGlimpse KeyGlimpse::of(const QString &key)
{
    const qsizetype count = Text::count(key);
    return {Text::first(key, std::min<qsizetype>(count / 4, 6)), Text::last(key, std::min<qsizetype>(count / 6, 4))};
}

const QStringList &VendorKeys::providers()
{
    static const QStringList providers = [] {
        QStringList names;
        for (const Provider *provider : Providers::all())
            if (!provider->keyName().isEmpty())
                names.append(provider->keyName());
        return names + QStringList("xAI"); // no chats, but its models can be listed
    }();
    return providers;
}

QString VendorKeys::displayName(const QString &provider)
{
    for (const QString &name : providers())
        if (name.compare(provider, Qt::CaseInsensitive) == 0)
            return name;
    return provider;
}

VendorKeys &VendorKeys::shared()
{
    // Never let go: its work may still run while the program ends.
    static VendorKeys &keys = *new VendorKeys(AppKeys::store());
    return keys;
}

VendorKeys::VendorKeys(const std::shared_ptr<KeyStore> &store, const QString &models) : store_(store), models_(models)
{
    read();
}

std::optional<KeyGlimpse> VendorKeys::glimpse(const QString &provider) const
{
    return has(provider) ? std::optional(kept()[provider.toLower()]) : std::nullopt;
}

qsizetype VendorKeys::modelsAdded(const QString &provider) const
{
    return std::ranges::count(AddedModels::all(models_), provider.toLower(), &AddedModel::provider);
}

void VendorKeys::read(const std::function<void(bool)> &done)
{
    const auto glimpses = [store = store_] {
        KeyGlimpses glimpses;
        for (const QString &name : store->names())
            if (const std::optional<QString> key = store->key(name))
                glimpses[name.toLower()] = KeyGlimpse::of(*key);
        return glimpses;
    };
    errands_.start(glimpses, [this, done, before = changes_](std::future<KeyGlimpses> glimpses) {
        if (changes_ != before)
            return read(done);
        set_trouble(troubleWith([&] { set_kept(glimpses.get()); }));
        if (done)
            done(trouble().isEmpty());
    });
}

void VendorKeys::keepChecked(const QString &key, const QString &provider, const Done &done)
{
    const auto keep = [store = store_, key = key.trimmed(), provider] {
        if (key.isEmpty())
            return std::optional<KeyGlimpse>();
        ModelListings::check(provider, key);
        store->set(key, provider);
        return std::optional(KeyGlimpse::of(key));
    };
    errands_.start(keep, [this, provider, done](std::future<std::optional<KeyGlimpse>> glimpse) {
        done(troubleWith([&] {
            if (const std::optional<KeyGlimpse> kept = glimpse.get())
                change(provider, kept);
        }));
    });
}

void VendorKeys::remove(const QString &provider, const Done &done)
{
    errands_.start([store = store_, provider] { store->set({}, provider); },
        [this, provider, done](std::future<void> removed) {
            done(troubleWith([&] {
                removed.get();
                change(provider, {});
                AddedModels::removeAll(provider, models_);
            }));
        });
}

void VendorKeys::change(const QString &provider, const std::optional<KeyGlimpse> &glimpse)
{
    ++changes_;
    const bool isNew = glimpse && !has(provider);
    KeyGlimpses kept = this->kept();
    if (glimpse)
        kept[provider.toLower()] = *glimpse;
    else
        kept.remove(provider.toLower());
    set_kept(kept);
    emit changed(provider);
    if (isNew)
        emit added(provider);
    if (!trouble().isEmpty())
        read(); // the others, which were locked until now
}
