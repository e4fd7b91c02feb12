#pragma once

#include "Platform/Names.h"
#include "Platform/Record.h"

#include <QDateTime>

// What a model is for.
enum class ModelCategory { Text, Image, Video, Music };
template <>
inline constexpr auto namesOf<ModelCategory> = std::array{"text", "image", "video", "music"};

// One model as a vendor's list names it.
struct ListedModel {
    Q_GADGET
    FIELD(QString, provider)
    FIELD(QString, id)
    FIELD(QString, name)
    FIELD(ModelCategory, category)
    FIELD(QStringList, inputs)
    FIELD(QStringList, outputs)
    OPTIONAL_FIELD(qint64, contextWindow)
    OPTIONAL_FIELD(QDateTime, made)
    Q_PROPERTY(QString reference READ reference)
public:
    QString reference() const { return provider + '/' + id; }
    bool operator==(const ListedModel &) const = default;
};
