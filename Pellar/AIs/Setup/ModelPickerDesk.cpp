#include "AIs/Setup/ModelPickerDesk.h"

#include "AIs/ChosenModel.h"
#include "Platform/Failure.h"

int ModelPickerDesk::show(const QList<ListedModel> &models)
{
    const QList<ListedModel> offered = ListedModels::offered(models);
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
    return rows_.rowCount();
}

void ModelPickerDesk::sortBy(const QString &order)
{
    sorting_ = {valueNamed<ModelOrder>(order).value_or(ModelOrder::Name), order == this->order() && !isReversed()};
    update();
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
