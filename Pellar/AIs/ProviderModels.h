#pragma once

#include "AIs/ModelShelf.h"
#include "Platform/Rows.h"

struct ProviderModel {
    Q_GADGET
    FIELD(QString, id)
    FIELD(ListedModel, model)
    FIELD(QString, detail)
    FIELD(bool, isAdded) // to the user's
public:
    bool operator==(const ProviderModel &) const = default;
};

// The models of all kinds that a provider lists for the user's key, to add from.
class ProviderModels : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ModelShelf *shelf MEMBER shelf_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString provider MEMBER provider_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString wanted MEMBER wanted_ NOTIFY wantedChanged) // what is searched for
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)
    OBSERVED(bool, isListed)
    OBSERVED(QString, failure) // why they couldn't be listed
    OBSERVED(int, found) // how many are searched for

public:
    explicit ProviderModels(QObject *parent = nullptr);

    QAbstractItemModel *rows() { return &rows_; }
    Q_INVOKABLE void ask(bool again) { shelf_->load(provider_, again); }

    Q_SIGNAL void placed();
    Q_SIGNAL void wantedChanged();

private:
    void show();

    ModelShelf *shelf_ = nullptr;
    QString provider_, wanted_;
    Rows<ProviderModel, &ProviderModel::id> rows_;
};
