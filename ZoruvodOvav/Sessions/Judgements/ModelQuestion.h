#pragma once

#include "Providers/Model.h"

// One question to a model, outside of every chat: the model has no tools, and knows nothing of what it was asked before.
struct ModelQuestion {
    QString instructions{};
    QString text{};
    QString kind{}; // what the usage log calls it
    QString agent{}; // on whose account it goes, by handle; may be empty
    QString session{};

    // The text of the answer. What it cost is noted in the current workspace's usage log. Blocks, and ends with `Cancelled` when the work
    // is stopped. Fails when the model can't be asked.
    QString put(const Model &model, const QString &apiKey) const;
};
