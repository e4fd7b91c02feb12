#pragma once

#include "AIs/ListedModels.h"
#include "AIs/ModelShelf.h"
#include "Platform/Rows.h"

// What a ModelPicker works with: the choice of a model to talk to, among those that a provider lists for the user's key.
class ModelPickerDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ModelShelf *shelf MEMBER shelf_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString provider MEMBER provider_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString wanted MEMBER wanted_ NOTIFY wantedChanged) // what is searched for
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)
    OBSERVED(bool, isListed)
    OBSERVED(QString, failure) // why the models couldn't be listed
    OBSERVED(int, offered) // how many models there are to choose from
    OBSERVED(int, found) // how many of them are searched for
    OBSERVED(QStringList, orders) // those that make sense: "name", "released", "context"
    OBSERVED(QString, order)
    OBSERVED(bool, isReversed)
    OBSERVED(QVariant, picked) // stays when the search hides it
    OBSERVED(QString, trouble) // why the choice couldn't be kept

public:
    explicit ModelPickerDesk(QObject *parent = nullptr);

    QAbstractItemModel *rows() { return &rows_; }

    Q_INVOKABLE void ask(bool again) { shelf_->load(provider_, again); }
    // Once more for the same order turns it round.
    Q_INVOKABLE void sortBy(const QString &order);
    Q_INVOKABLE void pick(const ListedModel &model);
    Q_INVOKABLE void choose();

    Q_INVOKABLE QString released(const ListedModel &model) const { return ListedModels::released(model); }
    Q_INVOKABLE QString context(const ListedModel &model) const { return ListedModels::context(model); }

    Q_SIGNAL void placed();
    Q_SIGNAL void wantedChanged();
    Q_SIGNAL void chosen();

private:
    void show();

    ModelShelf *shelf_ = nullptr;
    QString provider_, wanted_;
    std::optional<ModelSorting> sorting_; // nothing until the user chose one
    Rows<ListedModel, &ListedModel::id> rows_;
};
