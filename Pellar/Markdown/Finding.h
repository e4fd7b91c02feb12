#pragma once

#include "Markdown/DrawnText.h"

// What is looked for in a text on screen.
struct Finding {
    QString words{};
    std::optional<int> active{}; // the number of the hit that the search has come to, counted within one entry

    // The text with its hits highlighted. `first` is the number of its first one.
    DrawnText marked(DrawnText text, int first = 0) const;
    bool operator==(const Finding &) const = default;
};
