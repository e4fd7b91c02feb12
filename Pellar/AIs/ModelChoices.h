#pragma once

#include "AIs/ChosenModel.h"
#include "Records/Agent.h"

// The models that an agent can think with, for a form that lets the user choose one.
class ModelChoices : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QList<Model>, models)
    Q_PROPERTY(QVariant usual READ usual CONSTANT) // what a new agent begins with; undefined when there is none

public:
    explicit ModelChoices(QObject *parent = nullptr) : QObject(parent), models_(ChosenModel::choices()) { }

    Q_INVOKABLE void refresh() { set_models(ChosenModel::choices()); }

    QVariant usual() const
    {
        const Model current = ChosenModel::current();
        return models_.isEmpty() ? QVariant() : QVariant::fromValue(models_.contains(current) ? current : models_.first());
    }
    // Undefined when its model is gone.
    Q_INVOKABLE static QVariant of(const Agent &agent)
    {
        const std::optional<Model> brain = agent.brain();
        return brain ? QVariant::fromValue(*brain) : QVariant();
    }
};
