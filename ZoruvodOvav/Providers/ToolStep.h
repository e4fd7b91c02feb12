#pragma once

#include "Platform/Record.h"

#include <QDateTime>

// The lasting record of one tool call that a session made.
struct ToolStep {
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, input)
    FIELD(QString, summary)
    FIELD(bool, succeeded)
    FIELD(QDateTime, at)
    FIELD(qint64, turn) // the place of its turn's prompt in the transcript
    FIELD(double, waited) // seconds before the user's approval
    OPTIONAL_FIELD(qint64, after) // how many of the turn's entries after the prompt had come before it
    OPTIONAL_FIELD(QString, session) // only on steps gathered from several sessions; never kept in a session's file
public:
    bool operator==(const ToolStep &) const = default;
};
