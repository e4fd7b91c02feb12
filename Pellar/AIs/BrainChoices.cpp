#include "AIs/BrainChoices.h"

#include "AIs/ChosenModel.h"
#include "Providers/Providers.h"

QList<Model> BrainChoices::all(const VendorKeys &keys, const QString &file)
{
    // A key takes its models with it when it is removed. With models and no key, the keyring is locked or hasn't been read yet.
    const bool areKeysKnown = !keys.kept().isEmpty();
    QList<Model> models = Providers::models();
    models.removeIf([&](const Model &model) {
        const bool isUsable = model.isCloud() || !areKeysKnown || keys.has(Keys::nameFor(model));
        return !model.isLocal() && !(isUsable && AddedModels::named(model.reference(), file));
    });
    return models;
}

QVariant BrainChoices::usual() const
{
    const Model current = ChosenModel::current();
    return models_.isEmpty() ? QVariant() : QVariant::fromValue(models_.contains(current) ? current : models_.first());
}

QVariant BrainChoices::of(const Agent &agent)
{
    const std::optional<Model> brain = agent.brain();
    return brain ? QVariant::fromValue(*brain) : QVariant();
}
