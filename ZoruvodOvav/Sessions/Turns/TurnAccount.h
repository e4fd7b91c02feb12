#pragma once

#include "Tools/AgentEvent.h"

#include <QStringList>

// What an agent said and did in a turn, for an account of one that didn't end well.
class TurnAccount {
public:
    void add(const AgentEvent &event);
    // Step by step, with what was said between them. Empty when it hadn't come to anything.
    QString text() const;

private:
    struct Told {
        QStringList parts;
        QString said; // since the last step

        void endSaying();
    };
    Told told_, begun_; // now, and when the model began its last answer
};
