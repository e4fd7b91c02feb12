#include "AIs/ModelPickerDesk.h"

#include "AIs/ChosenModel.h"
#include "Platform/Failure.h"

ModelPickerDesk::ModelPickerDesk(QObject *parent) : QObject(parent)
{
    connect(this, &ModelPickerDesk::wantedChanged, this, &ModelPickerDesk::show);
    connect(this, &ModelPickerDesk::placed, this, [this] {
        if (!shelf_ || provider_.isEmpty())
            return;
        connect(shelf_, &ModelShelf::listingsChanged, this, &ModelPickerDesk::show, Qt::UniqueConnection);
        show();
    });
}

void ModelPickerDesk::show()
{
    const ModelShelf::Listing listing = shelf_->listing(provider_).value_or(ModelShelf::Listing());
    const QList<ListedModel> offered = ListedModels::offered(listing.models);
    const QList<ModelOrder> orders = ListedModels::orders(offered);
    const ModelSorting usual{orders.contains(ModelOrder::Released) ? ModelOrder::Released : ModelOrder::Name};
    const ModelSorting sorting = sorting_.value_or(usual);
    rows_.show(ListedModels::sorted(ModelShelf::matching(offered, wanted_), sorting));

    QStringList names;
    for (const ModelOrder order : orders)
        names.append(nameOf(order));
    set_orders(names);
    set_order(nameOf(sorting.order));
    set_isReversed(sorting.isReversed);
    set_offered(offered.size());
    set_found(rows_.rowCount());
    set_failure(listing.failure);
    set_isListed(listing.state == ModelShelf::Listing::State::Listed);
}

void ModelPickerDesk::sortBy(const QString &order)
{
    sorting_ = {valueNamed<ModelOrder>(order).value_or(ModelOrder::Name), order == this->order() && !isReversed()};
    show();
}

void ModelPickerDesk::pick(const ListedModel &model)
{
    set_picked(QVariant::fromValue(model));
    set_trouble({});
}

void ModelPickerDesk::choose()
{
    if (!picked().isValid())
        return;
    try {
        ChosenModel::choose(picked().value<ListedModel>(), shelf_->file());
    } catch (const Failure &failure) {
        return set_trouble(failure.message());
    }
    emit chosen();
}
