#pragma once

#include "Providers/AddedModels.h"

// The model that new work uses: the default text model among the added ones, or the placeholder.
namespace ChosenModel {

Model current(const QString &file = AddedModels::file());
// Whether there is a default text model at all; without one the program is set up first.
bool isChosen(const QString &file = AddedModels::file());
// Why none may be chosen: the user's list of models is there, but can't be read. Empty when all is well.
QString trouble(const QString &file = AddedModels::file());
// Adds a listed model, if need be, and makes it the default text model. Fails when the file can't be written.
void choose(const ListedModel &model, const QString &file = AddedModels::file());

}
