#pragma once

#include "Connectors/Desktop/GLibWork.h"

#include <optional>

// One piece of work with the calendars, and what of it can be stopped.
class CalendarWork {
public:
    explicit CalendarWork(std::stop_token stop) : whole_(stop, std::chrono::seconds(120)) { }

    // What takes several steps isn't stopped between them: an event would be there twice, or half changed.
    void finishSteps() { steps_.emplace(std::stop_token(), std::chrono::seconds(30)); }

    // What ends the calls that are made now.
    const GLibWork &now() const { return steps_ ? *steps_ : whole_; }

private:
    const GLibWork whole_;
    std::optional<GLibWork> steps_;
};
