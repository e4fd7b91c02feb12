#pragma once

#include "Providers/Provider.h"

// The vendors by their names, and the models by their references.
namespace Providers {

// OpenAI, Anthropic, Google and this computer. The hosted service isn't among them; its name finds it.
const QList<const Provider *> &all();

// Nothing for a name that no provider has. Letter case doesn't count.
const Provider *named(const QString &name);

// The built-in models, then the text models that the user added.
QList<Model> models();

// By a reference, an ID alone, or a provider's name, which stands for its first model. Letter case doesn't count.
std::optional<Model> model(const QString &reference);

}
