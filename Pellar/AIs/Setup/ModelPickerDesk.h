#pragma once

#include "AIs/Models/ListedModels.h"
#include "AIs/Models/ProviderListing.h"
#include "Platform/Rows.h"

// What a ModelPicker works with: the choice of a model to talk to.
class ModelPickerDesk : public ProviderListing {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)
    OBSERVED(int, offered) // how many models there are to choose from
    OBSERVED(QStringList, orders) // those that make sense: "name", "released", "context"
    OBSERVED(QString, order)
    OBSERVED(bool, isReversed)
    OBSERVED(QVariant, picked) // stays when the search hides it
    OBSERVED(QString, trouble) // why the choice couldn't be kept

public:
    explicit ModelPickerDesk(QObject *parent = nullptr) : ProviderListing(parent) { }

    QAbstractItemModel *rows() { return &rows_; }

    // Once more for the same order turns it round.
    Q_INVOKABLE void sortBy(const QString &order);
    Q_INVOKABLE void pick(const ListedModel &model);
    Q_INVOKABLE void choose();

    Q_INVOKABLE QString released(const ListedModel &model) const { return ListedModels::released(model); }
    Q_INVOKABLE QString context(const ListedModel &model) const { return ListedModels::context(model); }

    Q_SIGNAL void chosen();

private:
    int show(const QList<ListedModel> &models) override;

    std::optional<ModelSorting> sorting_; // nothing until the user chose one
    Rows<ListedModel, &ListedModel::id> rows_;
};
