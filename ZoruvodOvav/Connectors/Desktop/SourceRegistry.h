#pragma once

#include "Connectors/Desktop/GLibWork.h"

#include <libedataserver/libedataserver.h>

// What is set up on the desktop: the accounts and calendars of all programs.
namespace SourceRegistry {

inline ESourceRegistry *made(GCancellable *cancellable, GError **error)
{
    for (;;) {
        GError *trouble = nullptr;
        if (ESourceRegistry *registry = e_source_registry_new_sync(cancellable, &trouble))
            return registry;
        // Calls at the same time share it, so one that was stopped ends it for the others.
        if (!g_error_matches(trouble, G_IO_ERROR, G_IO_ERROR_CANCELLED) || g_cancellable_is_cancelled(cancellable)) {
            g_propagate_error(error, trouble);
            return nullptr;
        }
        g_error_free(trouble);
    }
}

// Nothing when it fails.
inline std::shared_ptr<ESourceRegistry> open(GCancellable *cancellable, GError **error)
{
    return {made(cancellable, error), [](ESourceRegistry *registry) {
                const std::lock_guard lock(OwnContext::tidying());
                g_clear_object(&registry);
            }};
}

// Fails with `missing` where the service isn't installed.
inline std::shared_ptr<ESourceRegistry> opened(const GLibWork &work, const QString &missing)
{
    try {
        return work(open);
    } catch (const GLibFailure &failure) {
        if (failure.is(G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN))
            throw Failure(missing);
        throw;
    }
}

}
