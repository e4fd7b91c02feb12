#pragma once

#include "Providers/ListedModel.h"

// The user's grade of a model.
enum class ModelQuality { Premium, Standard, Economic };
template <>
inline constexpr auto namesOf<ModelQuality> = std::array{"premium", "standard", "economic"};

// A model that the user chose to work with.
struct AddedModel {
    Q_GADGET
    FIELD(QString, provider) // lower case
    FIELD(QString, id)
    FIELD(QString, name)
    FIELD(ModelQuality, quality)
    FIELD(ModelCategory, category)
    FIELD(QString, notes)
    OPTIONAL_FIELD(qint64, contextWindow)
    FIELD(QStringList, inputs)
    FIELD(QStringList, outputs)
    FIELD(bool, isDefault) // of its category
    FIELD(bool, isCloudBackup) // never stored: the hosted service stands in for this default
    Q_PROPERTY(QString reference READ reference)
public:
    static AddedModel from(const ListedModel &listed);
    QString reference() const { return provider + '/' + id; }
    bool operator==(const AddedModel &) const = default;
};
