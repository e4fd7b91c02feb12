#pragma once

#include "AIs/TokenAllotment.h"

#include <QtQml/qqmlregistration.h>

// Made-up figures, until there are real ones.
class TokenSamples : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<TokenAllotment> all READ all CONSTANT)

public:
    static QList<TokenAllotment> all()
    {
        return {{"Anthropic", 3'100'000, 5'000'000}, {"OpenAI", 680'000, 2'000'000}, {"Google", 8'600'000, 10'000'000},
            {"xAI", 970'000, 1'000'000}};
    }
};
