#pragma once

#include "AIs/KeyRing.h"

// The model that new work uses: the default text model among the added ones, or the placeholder.
namespace ChosenModel {

// Whether the user prefers the placeholder.
bool usesPlaceholder();
Model current(const QString &file = AddedModels::file());
// Whether there is a default text model at all; without one the program is set up first.
bool isChosen(const QString &file = AddedModels::file());
// Why none may be chosen: the user's list of models is there, but can't be read. Empty when all is well.
QString trouble(const QString &file = AddedModels::file());
// Adds a listed model, if need be, and makes it the default text model. Fails when the file can't be written.
void choose(const ListedModel &model, const QString &file = AddedModels::file());

// All known models of the provider whose key has this name.
QList<Model> models(const QString &keyName);
// Those that the user can work with now.
QList<Model> choices(const KeyRing &keys = KeyRing::shared(), const QString &file = AddedModels::file());

}
