#include "AIs/Keys/ProviderKey.h"

#include "Providers/Providers.h"

#include <QPointer>

ProviderKey::ProviderKey(QObject *parent) : QObject(parent)
{
    connect(this, &ProviderKey::placed, this, [this] {
        if (!keys_ || provider_.isEmpty())
            return;
        keys_->disconnect(this);
        connect(keys_, &VendorKeys::keptChanged, this, &ProviderKey::follow);
        connect(keys_, &VendorKeys::added, this, [this](const QString &provider) {
            if (provider.compare(provider_, Qt::CaseInsensitive) == 0)
                emit added();
        });
        follow();
    });
}

void ProviderKey::follow()
{
    set_glimpse(keys_->glimpse(provider_).value_or(KeyGlimpse()));
    if (keys_->has(provider_) == isKept())
        return;
    set_isKept(!isKept());
    set_isChanging(false);
    set_modelsAtStake(0);
}

bool ProviderKey::hasChatModels() const
{
    const QList<Model> models = Providers::models();
    return std::ranges::any_of(models,
        [this](const Model &model) { return !model.isLocal() && Keys::nameFor(model).compare(provider_, Qt::CaseInsensitive) == 0; });
}

void ProviderKey::keep(const QString &entry)
{
    if (entry.trimmed().isEmpty() || isChecking())
        return;
    set_isChecking(true);
    set_trouble({});
    keys_->keepChecked(entry, provider_, [self = QPointer(this)](const QString &trouble) {
        if (!self)
            return;
        if (trouble.isEmpty())
            self->set_isChanging(false);
        self->set_trouble(trouble);
        self->set_isChecking(false);
    });
}

void ProviderKey::change(bool isChanging)
{
    set_trouble({});
    set_isChanging(isChanging);
}

void ProviderKey::askToRemove()
{
    set_trouble({});
    set_modelsAtStake(keys_->modelsAdded(provider_));
    if (modelsAtStake() == 0)
        remove();
}

void ProviderKey::remove()
{
    set_modelsAtStake(0);
    keys_->remove(provider_, [self = QPointer(this)](const QString &trouble) {
        if (self)
            self->set_trouble(trouble);
    });
}
