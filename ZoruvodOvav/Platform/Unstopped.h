#pragma once

#include "Platform/Wait.h"

#include <utility>

// Does work to its end, also when it belongs to what was stopped.
template <class Work>
auto unstopped(Work &&work)
{
    struct Restore {
        std::stop_token outer = std::exchange(WorkContext::current().stop, {});
        ~Restore() { WorkContext::current().stop = outer; }
    } restore;
    return work();
}
