/*
 * Tells what kind of model this is by asking the providers and the local placeholder.
 */
#include "Providers/Model.h"

#include "Providers/Local.h"
#include "Providers/Providers.h"

bool Model::isLocal() const
{
    // A provider that isn't found counts as not local.
    const Provider *found = Providers::named(provider);
    return found && found->isLocal();
}

bool Model::isPlaceholder() const
{
    return *this == Local::placeholder();
}
