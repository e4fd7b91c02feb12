#pragma once

#include "AIs/Keys/VendorKeys.h"
#include "Records/Agent.h"

// The models that an agent can think with, for a form that lets the user choose one.
class BrainChoices : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<Model>, models)
    Q_PROPERTY(QVariant usual READ usual CONSTANT) // what a new agent begins with; undefined when there is none

public:
    explicit BrainChoices(QObject *parent = nullptr) : QObject(parent), models_(all()) { }

    // Those that the user can work with now.
    static QList<Model> all(const VendorKeys &keys = VendorKeys::shared(), const QString &file = AddedModels::file());
    Q_INVOKABLE void refresh() { set_models(all()); }

    QVariant usual() const;
    // Undefined when its model is gone.
    Q_INVOKABLE static QVariant of(const Agent &agent);
};
