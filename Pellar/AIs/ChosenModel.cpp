#include "AIs/ChosenModel.h"

#include "Platform/Preferences.h"
#include "Providers/Local.h"
#include "Providers/Providers.h"

bool ChosenModel::usesPlaceholder()
{
    return Preferences::shared().text("model") == Local::placeholder().reference();
}

Model ChosenModel::current(const QString &file)
{
    const std::optional<Model> usual = AddedModels::defaultChat(file);
    return usual && (usual->isCloud() || !usesPlaceholder()) ? *usual : Local::placeholder();
}

bool ChosenModel::isChosen(const QString &file)
{
    return AddedModels::defaultChat(file).has_value();
}

void ChosenModel::choose(const ListedModel &model, const QString &file)
{
    AddedModel chosen = AddedModels::named(model.reference(), file).value_or(AddedModel::from(model));
    chosen.category = ModelCategory::Text;
    AddedModels::add(chosen, file);
    AddedModels::makeDefault(chosen.reference(), file);
    Preferences::shared().remove("model");
}

QList<Model> ChosenModel::models(const QString &keyName)
{
    QList<Model> models = Providers::models();
    models.removeIf([&](const Model &model) { return model.isLocal() || Keys::nameFor(model).compare(keyName, Qt::CaseInsensitive) != 0; });
    return models;
}

QList<Model> ChosenModel::choices(const KeyRing &keys, const QString &file)
{
    QList<Model> models = Providers::models();
    models.removeIf([&](const Model &model) {
        const bool isUsable = model.isCloud() || keys.has(Keys::nameFor(model));
        return !model.isLocal() && !(isUsable && AddedModels::named(model.reference(), file));
    });
    return models;
}
