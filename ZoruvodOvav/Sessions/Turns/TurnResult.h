#pragma once

#include "Providers/Provider.h"

// What came of a turn.
struct TurnResult {
    ProviderReply reply{}; // the last one; with any status but 200 to 299 the turn was undone
    QString said{}; // all that the agent said, also before it called tools: what it answers
    Usage usage{}; // of the whole turn
    double cost = 0; // dollars
    QList<Source> sources{};
    qint64 contextTokens = 0;
    qint64 contextWindow = 0;
    std::chrono::nanoseconds duration{};

    double contextFraction() const { return double(contextTokens) / double(std::max<qint64>(contextWindow, 1)); }
};
