/*
 * Keeps one table of the routes to the hosted models, by file of added models, and works out what
 * a route does to the user's list of models. One mutex guards the table, and `route` gives out
 * copies, so that `available` and `project` work without holding it. `select` changes a choice in
 * the table first and then writes the choices to the preferences.
 */
#include "Providers/Cloud/CloudRouting.h"

#include "Platform/Preferences.h"
#include "Providers/AddedModels.h"

namespace {

struct Table {
    std::mutex mutex;
    QMap<QString, CloudRouting::Route> routes; // by their files
};

}

static Table &table()
{
    static Table table;
    return table;
}

static QMap<QString, QString> keptChoices(const QString &preference)
{
    QMap<QString, QString> choices;
    if (preference.isEmpty())
        return choices;
    for (const auto &[category, model] : Preferences::shared().value(preference).toMap().asKeyValueRange()) {
        // One entry that isn't text makes all the choices void, not just its own.
        if (model.typeId() != QMetaType::QString)
            return {};
        choices[category] = model.toString();
    }
    return choices;
}

void CloudRouting::install(
    const QString &owner, const QList<CloudService> &services, const QString &preference, const QString &file, const Perform &perform)
{
    // The preferences are read before the table is locked, so nobody waits for them.
    Route route{owner, QSet(services.begin(), services.end()), perform, keptChoices(preference), preference};
    const std::lock_guard lock(table().mutex);
    const auto old = table().routes.constFind(file);
    // For the same account the table may be ahead of the preferences, since `select` writes them
    // after it has released the table. Another account starts with what was kept.
    if (old != table().routes.cend() && old->owner == owner)
        route.choices = old->choices;
    table().routes[file] = route;
}

void CloudRouting::clear(const QString &file)
{
    const std::lock_guard lock(table().mutex);
    table().routes.remove(file);
}

std::optional<CloudRouting::Route> CloudRouting::route(const QString &file)
{
    const std::lock_guard lock(table().mutex);
    const auto found = table().routes.constFind(file);
    return found == table().routes.cend() ? std::nullopt : std::optional(*found);
}

const AddedModel &CloudRouting::model(CloudService service)
{
    static const AddedModel text{.provider = "pellar-cloud",
        .id = "pellar-text",
        .name = "Pellar Cloud Text",
        .quality = ModelQuality::Standard,
        .category = ModelCategory::Text,
        .inputs = {"text", "image", "pdf"},
        .outputs = {"text"}};
    static const AddedModel image{.provider = "pellar-cloud",
        .id = "pellar-image",
        .name = "Pellar Cloud Image",
        .quality = ModelQuality::Standard,
        .category = ModelCategory::Image,
        .inputs = {"text"},
        .outputs = {"image"}};
    return service == CloudService::Intelligence ? text : image;
}

bool CloudRouting::available(const Model &model)
{
    const std::optional<Route> route = CloudRouting::route(AddedModels::file());
    return route && std::ranges::any_of(route->services, [&](CloudService service) {
        return CloudRouting::model(service).reference() == model.reference();
    });
}

// Without a route the list comes back unchanged. With one, each of its services adds a model,
// pictures before text.
QList<AddedModel> CloudRouting::project(const QList<AddedModel> &models, const QString &file)
{
    const std::optional<Route> route = CloudRouting::route(file);
    if (!route)
        return models;
    QList<AddedModel> projected = models;
    for (const CloudService service : {CloudService::ImageGeneration, CloudService::Intelligence}) {
        if (!route->services.contains(service))
            continue;
        AddedModel hosted = model(service);
        hosted.isDefault = true;
        const QString choice = route->choices.value(nameOf(hosted.category));
        // The hosted model is the default unless the user's choice is in the list. If A was the
        // default and B is chosen, B becomes the default and A the backup. With no choice, or one
        // that is no longer listed, the hosted model is the default and A the backup.
        for (AddedModel &model : projected) {
            if (model.category != hosted.category)
                continue;
            const bool wasDefault = model.isDefault;
            model.isDefault = model.reference() == choice;
            model.isCloudBackup = wasDefault && !model.isDefault;
            if (model.isDefault)
                hosted.isDefault = false;
        }
        projected.append(hosted);
    }
    return projected;
}

bool CloudRouting::select(const AddedModel &chosen, const QString &file)
{
    static std::mutex order; // the choices are kept in the order in which they were made
    // Held over both the change and the writing. Otherwise two threads could change the table in
    // one order and write in the other, and the older choice would be kept. The table itself is
    // locked only for the change.
    const std::lock_guard inOrder(order);
    Route changed;
    {
        const std::lock_guard lock(table().mutex);
        const auto route = table().routes.find(file);
        if (route == table().routes.end() ||
            std::ranges::none_of(route->services, [&](CloudService service) { return model(service).category == chosen.category; }))
            return false;
        // To choose the hosted model is to have no choice: `project` makes it the default when
        // none is found.
        if (chosen.provider == model(CloudService::Intelligence).provider)
            route->choices.remove(nameOf(chosen.category));
        else
            route->choices[nameOf(chosen.category)] = chosen.reference();
        changed = *route;
    }
    QVariantMap kept;
    for (const auto &[category, model] : changed.choices.asKeyValueRange())
        kept[category] = model;
    if (!changed.preference.isEmpty())
        Preferences::shared().set(changed.preference, kept);
    return true;
}
