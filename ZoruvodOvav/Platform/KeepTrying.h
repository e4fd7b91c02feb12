#pragma once

#include <functional>

// What failed and may do better later, as on a disk that was full: done again every few seconds, on a thread of its own, until it says that
// nothing is left to do.
void keepTrying(std::function<bool()> work);
