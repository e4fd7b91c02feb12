#pragma once

#include "Shared/Outcome.h"
#include "Wait.h"

#include <gtest/gtest.h>

// Asks a model for something as a view does, and waits for what comes of it.
struct Asked {
    QString trouble;
    QVariant result;

    template <class Ask>
    explicit Asked(Ask ask)
    {
        Outcome outcome;
        QObject::connect(&outcome, &Outcome::came, [this](const QVariant &came) { result = came; });
        ask(&outcome);
        EXPECT_TRUE(eventually([&] { return !outcome.isAwaited(); }));
        trouble = outcome.trouble();
    }
};
