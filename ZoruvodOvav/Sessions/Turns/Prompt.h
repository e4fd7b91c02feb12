#pragma once

#include "Formats/Attachment.h"

#include <QStringList>

// What the user says in a chat, with what comes along.
struct Prompt {
    QString text{};
    QList<Attachment> attachments{};
    std::optional<QString> skill{}; // that the agent is to work by

    // As the user sees it.
    QString shown() const { return (skill ? '/' + *skill + ' ' : QString()) + text; }
    QStringList files() const
    {
        QStringList files;
        for (const Attachment &attachment : attachments)
            files.append(attachment.path);
        return files;
    }
};
