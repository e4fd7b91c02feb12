#pragma once

#include "Platform/Record.h"
#include "Platform/Text.h"

// The tokens that a provider grants for a while, and how many of them are used.
struct TokenAllotment {
    Q_GADGET
    FIELD(QString, provider) // as people know it
    FIELD(qint64, used)
    FIELD(qint64, allotted)
    Q_PROPERTY(double share READ share)
    Q_PROPERTY(QString percent READ percent)
    Q_PROPERTY(QString usedWords READ usedWords)
    Q_PROPERTY(QString leftWords READ leftWords)
public:
    static QString shown(qint64 tokens) { return Text::shortNumber(tokens, 1); }

    double share() const { return allotted > 0 ? std::clamp(double(used) / allotted, 0.0, 1.0) : 0; } // that is used
    QString percent() const { return QString::number(qRound(100 * share())) + '%'; }
    QString usedWords() const { return shown(used) + " of " + shown(allotted) + " tokens used"; }
    QString leftWords() const { return shown(std::max<qint64>(allotted - used, 0)); }
    bool operator==(const TokenAllotment &) const = default;
};
