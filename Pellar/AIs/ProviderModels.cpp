#include "AIs/ProviderModels.h"

#include "AIs/ListedModels.h"

ProviderModels::ProviderModels(QObject *parent) : QObject(parent)
{
    connect(this, &ProviderModels::wantedChanged, this, &ProviderModels::show);
    connect(this, &ProviderModels::placed, this, [this] {
        if (!shelf_ || provider_.isEmpty())
            return;
        connect(shelf_, &ModelShelf::listingsChanged, this, &ProviderModels::show, Qt::UniqueConnection);
        connect(shelf_, &ModelShelf::addedChanged, this, &ProviderModels::show, Qt::UniqueConnection);
        show();
    });
}

void ProviderModels::show()
{
    const ModelShelf::Listing listing = shelf_->listing(provider_).value_or(ModelShelf::Listing());
    QList<ListedModel> models = ListedModels::offered(listing.models);
    std::ranges::copy_if(
        listing.models, std::back_inserter(models), [](const ListedModel &model) { return model.category != ModelCategory::Text; });
    const ModelOrder order = ListedModels::orders(models).contains(ModelOrder::Released) ? ModelOrder::Released : ModelOrder::Name;
    QList<ProviderModel> rows;
    for (const ListedModel &model : ListedModels::sorted(ModelShelf::matching(models, wanted_), ModelSorting{order})) {
        QStringList facts{ModelShelf::detail(model), ListedModels::released(model)};
        if (model.category != ModelCategory::Text)
            facts.prepend(QString(nameOf(model.category)) + " model");
        facts.removeAll({});
        rows.append({model.id, model, facts.join(" · "), shelf_->record(model).has_value()});
    }
    rows_.show(rows);
    set_found(rows.size());
    set_failure(listing.failure);
    set_isListed(listing.state == ModelShelf::Listing::State::Listed);
}
