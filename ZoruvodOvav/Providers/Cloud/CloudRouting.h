#pragma once

#include "Providers/AddedModel.h"
#include "Providers/Cloud/CloudWork.h"
#include "Providers/Model.h"

#include <QSet>

// Through which account, if any, hosted models are reached. A route belongs to one file of added models, and lasts until it is cleared or
// the program ends. Everything may be called from any thread.
namespace CloudRouting {

// Does the work for the account. It waits, and throws `CloudFailure` or `Cancelled`.
using Perform = std::function<CloudOutcome(const CloudWork &)>;

struct Route {
    QString owner{}; // the account
    QSet<CloudService> services{};
    Perform perform{};
    QMap<QString, QString> choices{}; // by category, the model that the user wants as the default in place of the hosted one
    QString preference{}; // the key under which the choices are kept; empty when they aren't
};

// The choices of the same account stay.
void install(
    const QString &owner, const QList<CloudService> &services, const QString &preference, const QString &file, const Perform &perform);
void clear(const QString &file);
std::optional<Route> route(const QString &file);

// The model that stands for the service.
const AddedModel &model(CloudService service);

// Whether a hosted model can be used now.
bool available(const Model &model);

// The models as the user has them with the route: the hosted ones added, and the defaults that the route decides.
QList<AddedModel> project(const QList<AddedModel> &models, const QString &file);

// Whether the route took the model as the default of its category.
bool select(const AddedModel &model, const QString &file);

}
