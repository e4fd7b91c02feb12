#pragma once

#include "Providers/AddedModel.h"
#include "Providers/Model.h"

#include <QSet>

// What the maker hosts.
enum class CloudService { Intelligence, ImageGeneration };

// Through which account, if any, hosted models are reached. A route belongs to one file of added models. Nobody can sign in to the
// hosted service yet, so there never is one.
namespace CloudRouting {

struct Route {
    QSet<CloudService> services;
};

inline std::optional<Route> route(const QString &)
{
    return {};
}

// Whether a hosted model can be used now.
inline bool available(const Model &)
{
    return false;
}

// The models as the user has them with the route: the hosted ones added, and the defaults that the route decides.
inline QList<AddedModel> project(const QList<AddedModel> &models, const QString &)
{
    return models;
}

// Whether the route took the model as the default of its category.
inline bool select(const AddedModel &, const QString &)
{
    return false;
}

}
