#pragma once

#include "AIs/Models/ModelShelf.h"

// The models that a provider lists for the user's key, as a view looks through them.
class ProviderListing : public QObject {
    Q_OBJECT
    Q_PROPERTY(ModelShelf *shelf MEMBER shelf_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString provider MEMBER provider_ NOTIFY placed REQUIRED)
    Q_PROPERTY(QString wanted MEMBER wanted_ NOTIFY wantedChanged) // what is searched for
    OBSERVED(bool, isListed)
    OBSERVED(QString, failure) // why they couldn't be listed
    OBSERVED(int, found) // how many are searched for

public:
    Q_INVOKABLE void ask(bool again) { shelf_->load(provider_, again); }

    Q_SIGNAL void placed();
    Q_SIGNAL void wantedChanged();

protected:
    explicit ProviderListing(QObject *parent);

    void update();
    // Shows those of the listed models that are searched for, and gives their number.
    virtual int show(const QList<ListedModel> &models) = 0;

    ModelShelf *shelf_ = nullptr;
    QString wanted_;

private:
    QString provider_;
};
