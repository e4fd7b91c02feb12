#pragma once

#include "Providers/Model.h"

#include <QMap>

// The models that take the place of a whole provider's while its key doesn't work. One table for all workspaces, by the
// provider's lower-case name.
namespace ModelStandIns {

// "standins.json" in the data folder.
QString file();

// What can't be read is an empty table.
QMap<QString, QString> all(const QString &file = ModelStandIns::file());
std::optional<QString> reference(const QString &provider, const QString &file = ModelStandIns::file());

// Without a reference the provider's own models are used again; that fails when no provider had a stand-in.
void set(const std::optional<QString> &reference, const QString &provider, const QString &file = ModelStandIns::file());

// The model itself, or the one that stands in for it.
Model resolved(const Model &model, const QString &file = ModelStandIns::file());

}
