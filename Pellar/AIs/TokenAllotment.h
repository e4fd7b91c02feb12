#pragma once

#include "Platform/Record.h"
#include "Platform/Text.h"

// The tokens that a provider grants for a while, and how many of them are used.
struct TokenAllotment {
    Q_GADGET
    FIELD(QString, provider) // as people know it
    FIELD(qint64, used)
    FIELD(qint64, allotted)
public:
    static QString shown(qint64 tokens) { return Text::shortNumber(tokens, 1); }
    bool operator==(const TokenAllotment &) const = default;
};
