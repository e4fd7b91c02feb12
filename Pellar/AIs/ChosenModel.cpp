#include "AIs/ChosenModel.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Preferences.h"
#include "Providers/Local.h"

#include <QFileInfo>

// Whether the user prefers the placeholder.
static bool usesPlaceholder()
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

QString ChosenModel::trouble(const QString &file)
{
    try {
        const std::optional<QByteArray> text = Files::read(file);
        const std::optional<Json> list = text ? JsonText::read(*text) : Json::object();
        const Json *models = list ? JsonObject::member(*list, "models") : nullptr;
        if (list && list->is_object() && (!models || models->is_array()))
            return {};
    } catch (const Failure &) {
        // The same to the user.
    }
    return "The list of your models can't be read. It stays where it is, beside the new one: " + QFileInfo(file).path() + ".";
}

void ChosenModel::choose(const ListedModel &model, const QString &file)
{
    AddedModel chosen = AddedModels::named(model.reference(), file).value_or(AddedModel::from(model));
    chosen.category = ModelCategory::Text;
    AddedModels::add(chosen, file);
    AddedModels::makeDefault(chosen.reference(), file);
    Preferences::shared().remove("model");
}
