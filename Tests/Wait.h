#pragma once

#include "Platform/Task.h"

#include <QEventLoop>

// Does work that waits as the application does it: in an errand, while the main thread's events go on. Gives what the work
// returns, or throws what it throws.
template <class Work>
auto awaited(Work work) -> std::invoke_result_t<Work>
{
    std::future<std::invoke_result_t<Work>> result;
    QEventLoop events;
    const Errand errand(std::move(work), [&](auto done) {
        result = std::move(done);
        events.quit();
    });
    events.exec();
    return result.get();
}
