#pragma once

#include "Home/Capability.h"

// How a piece of work begins.
struct WorkRequest {
    Q_GADGET
    FIELD(QString, words)
    FIELD(QStringList, files) // that the model is shown at once
public:
    // Copies the files into the folder of the chat that is to do the work, and puts the answers into words.
    static WorkRequest of(const Capability &capability, const Capability::Answers &answers, const QStringList &files, const QString &folder,
        const QDateTime &now = QDateTime::currentDateTime());
    bool operator==(const WorkRequest &) const = default;
};
