#pragma once

#include "Providers/ToolCall.h"

#include <QSet>

// A call that the hosted model asks for.
struct CloudCall {
    QString id;
    QString name;
    QString input; // JSON text

    // As the history keeps it. Fails when the input isn't an object or a list.
    Json message() const;
    bool operator==(const CloudCall &) const = default;
};

// What the hosted model is sent for one turn: the agent's instructions, its tools, and the newest messages that fit, beginning with one of
// the user's.
struct CloudTurn {
    static constexpr int mostMessages = 256;
    static constexpr int mostPictures = 12;

    CloudTurn(const QString &instructions, const QList<ToolDefinition> &tools, const QList<Json> &messages);

    QByteArray data{};
    QSet<QString> names{}; // of the tools
    bool hasImages = false;
    double fullness = 0; // how much of what one turn can hold the messages take; 1 when the oldest had to stay behind
    bool operator==(const CloudTurn &) const = default;
};
