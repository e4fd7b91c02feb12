#include "AIs/Keys/ModelBackups.h"

#include "Platform/Failure.h"
#include "Platform/Preferences.h"
#include "Providers/Media/ImageRequest.h"
#include "Providers/Media/VideoRequest.h"
#include "Providers/Providers.h"

ModelBackups::ModelBackups(VendorKeys &keys, const QString &models, const QString &standIns) :
    keys_(keys), models_(models), standInsFile_(standIns)
{
    set_standIns(ModelStandIns::all(standInsFile_));
    References displaced;
    for (const auto &[category, reference] : Preferences::shared().value("defaultsGivenWay").toMap().asKeyValueRange())
        displaced[category] = reference.toString();
    set_displaced(displaced);
}

QString ModelBackups::keyName(const QString &provider)
{
    const Provider *found = Providers::named(provider);
    return found ? found->keyName() : provider;
}

void ModelBackups::endStandIn(const QString &provider)
{
    References standIns = this->standIns();
    if (standIns.remove(provider.toLower()) == 0)
        return;
    set_standIns(standIns);
    try {
        ModelStandIns::set({}, provider, standInsFile_);
    } catch (const Failure &) {
        // The stand-in then goes on until it is cleared again.
    }
}

bool ModelBackups::allowsBackups()
{
    return Preferences::shared().flag("allowsModelBackups", true);
}

bool ModelBackups::works(const QString &provider) const
{
    const QString name = keyName(provider);
    return name.isEmpty() || (keys_.has(name) && !isInTrouble(name));
}

// Whether there is something here that can use the model.
static bool isKnown(const AddedModel &model)
{
    switch (model.category) {
    case ModelCategory::Text:
        return Providers::model(model.reference()).has_value();
    case ModelCategory::Image:
        return ImageModels::named(model.reference()).has_value();
    case ModelCategory::Video:
        return VideoModels::named(model.reference()).has_value();
    case ModelCategory::Music:
        return true;
    }
    return false;
}

std::optional<AddedModel> ModelBackups::backup(ModelCategory category, ModelQuality quality, const QString &failing) const
{
    if (!allowsBackups())
        return {};
    for (const AddedModel &model : AddedModels::all(models_))
        if (model.category == category && model.quality == quality && model.provider != "pellar-cloud" &&
            model.provider != failing.toLower() && works(model.provider) && isKnown(model))
            return model;
    return {};
}

std::optional<AddedModel> ModelBackups::backup(const Model &failing) const
{
    const std::optional<AddedModel> added = AddedModels::named(failing.reference(), models_);
    const bool isGraded = added && added->category == ModelCategory::Text;
    return backup(ModelCategory::Text, isGraded ? added->quality : ModelQuality::Standard, failing.provider);
}

std::optional<AddedModel> ModelBackups::backup(const AddedModel &failingDefault) const
{
    return backup(failingDefault.category, failingDefault.quality, failingDefault.provider);
}

void ModelBackups::use(const AddedModel &backup, const Model &failing)
{
    ModelStandIns::set(backup.reference(), failing.provider, standInsFile_);
    References standIns = this->standIns();
    standIns[failing.provider.toLower()] = backup.reference();
    set_standIns(standIns);
    const std::optional<AddedModel> usual = AddedModels::defaultModel(ModelCategory::Text, models_);
    if (!usual || usual->provider == failing.provider.toLower())
        makeDefault(backup);
    Preferences::shared().remove("model");
}

std::optional<Model> ModelBackups::standIn(const Model &model) const
{
    const QString reference = standIns().value(model.provider.toLower());
    const std::optional<Model> found = reference.isEmpty() ? std::nullopt : Providers::model(reference);
    return found && works(found->provider) ? found : std::nullopt;
}

std::optional<QString> ModelBackups::standInName(const QString &provider) const
{
    const QString reference = standIns().value(provider.toLower());
    if (reference.isEmpty())
        return {};
    const std::optional<AddedModel> added = AddedModels::named(reference, models_);
    return added ? added->name : reference;
}

void ModelBackups::makeDefault(const AddedModel &backup)
{
    rememberDefault(backup);
    AddedModels::makeDefault(backup.reference(), models_);
}

// The user's own default is the one that gave way first, until it is settled.
void ModelBackups::rememberDefault(const AddedModel &backup)
{
    const std::optional<AddedModel> usual = AddedModels::defaultModel(backup.category, models_);
    if (!displaced().contains(nameOf(backup.category)) && usual && usual->reference() != backup.reference() &&
        isInTrouble(keyName(usual->provider)))
        displace(backup.category, usual->reference());
}

void ModelBackups::displace(ModelCategory category, const std::optional<QString> &usual)
{
    References displaced = this->displaced();
    if (usual)
        displaced[nameOf(category)] = *usual;
    else
        displaced.remove(nameOf(category));
    set_displaced(displaced);
    QVariantMap kept;
    for (const auto &[name, reference] : displaced.asKeyValueRange())
        kept[name] = reference;
    Preferences::shared().set("defaultsGivenWay", kept.isEmpty() ? QVariant() : kept);
}

QList<ModelBackups::Return> ModelBackups::returns() const
{
    QList<Return> returns;
    for (const ModelCategory category : allValues<ModelCategory>()) {
        const QString reference = displaced().value(nameOf(category));
        const std::optional<AddedModel> usual = reference.isEmpty() ? std::nullopt : AddedModels::named(reference, models_),
                                        backup = AddedModels::defaultModel(category, models_);
        if (usual && usual->category == category && backup && backup != usual && works(usual->provider))
            returns.append({*usual, *backup});
    }
    return returns;
}

void ModelBackups::settle(const Return &offer, bool switchesBack)
{
    if (switchesBack)
        AddedModels::makeDefault(offer.usual.reference(), models_);
    displace(offer.usual.category, {});
}

QList<ModelBackups::FailingDefault> ModelBackups::defaultsInTrouble() const
{
    QList<FailingDefault> failing;
    for (const ModelCategory category : {ModelCategory::Image, ModelCategory::Video, ModelCategory::Music})
        if (const std::optional<AddedModel> model = AddedModels::defaultModel(category, models_); model && isInTrouble(model->provider))
            failing.append({*model, VendorKeys::displayName(model->provider)});
    return failing;
}

std::optional<ModelBackups::Standing> ModelBackups::standing(const AddedModel &model, const QList<AddedModel> &all) const
{
    const QString name = keyName(model.provider);
    if (cannotReach(name))
        return Standing::CannotReach;
    if (isInTrouble(name))
        return Standing::KeyNotWorking;
    const QString usual = displaced().value(nameOf(model.category));
    const auto has = [&](const QString &reference) {
        return std::ranges::any_of(all, [&](const AddedModel &other) { return other.reference() == reference; });
    };
    if (model.isDefault)
        return !usual.isEmpty() && usual != model.reference() && has(usual) ? std::optional(Standing::StandingIn) : std::nullopt;
    if (usual == model.reference())
        return Standing::UsualDefault;
    const auto chosen =
        std::ranges::find_if(all, [&](const AddedModel &other) { return other.category == model.category && other.isDefault; });
    return chosen != all.end() && chosen->quality == model.quality ? std::optional(Standing::Backup) : std::nullopt;
}
