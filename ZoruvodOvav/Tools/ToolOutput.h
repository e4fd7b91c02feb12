#pragma once

#include "Formats/Attachment.h"

#include <QList>

// What a tool gives back.
struct ToolOutput {
    QString text{}; // for the model
    QString summary{}; // one line for people
    bool succeeded = true;
    bool outsideContent = false; // the text holds what others wrote
    bool privateContent = false; // … or the user's private content
    QList<Attachment> pictures{};

    static ToolOutput refused(const QString &text, const QString &summary)
    {
        return {.text = text, .summary = summary, .succeeded = false};
    }
    bool operator==(const ToolOutput &) const = default;
};
