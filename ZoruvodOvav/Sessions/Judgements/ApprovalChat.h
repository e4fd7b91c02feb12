#pragma once

#include <QString>

// A chat in which an agent waits for the user's approval, as a model is told of it.
struct ApprovalChat {
    QString text{}; // its latest part
    QString with{}; // whom the user talks to there; may be empty

    QString inWords() const;
};
