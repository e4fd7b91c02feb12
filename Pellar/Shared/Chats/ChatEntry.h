#pragma once

#include "Platform/Record.h"
#include "Tools/FileVersions.h"

#include <QDateTime>
#include <QtQml/qqmlregistration.h>

namespace EntryKind {
Q_NAMESPACE
QML_ELEMENT

enum Value { Thinking, Tool, Prompt, Reply, Notice };
Q_ENUM_NS(Value)

}

// One item of a chat's transcript.
struct ChatEntry {
    Q_GADGET
    FIELD(int, id) // no other entry of the chat has it
    FIELD(EntryKind::Value, kind)
    FIELD(QString, text) // what was said; for a tool step, the tool's label
    FIELD(QStringList, files) // given with a prompt
    FIELD(QDateTime, at) // invalid when nobody knows
    FIELD(QString, speaker) // the agent's handle where several speak
    OPTIONAL_FIELD(double, seconds) // how long the thinking took
    FIELD(QString, input) // what a tool was called with, in a few words
    OPTIONAL_FIELD(QString, summary) // what came of the call; absent while it runs
    OPTIONAL_FIELD(bool, succeeded)
    FIELD(double, waited) // how many seconds the call waited for the user
    Q_PROPERTY(QString thoughtLabel READ thoughtLabel)
public:
    QList<KeptVersion> kept{}; // of the files that the call changed

    // "Thought for 12 seconds"
    QString thoughtLabel() const;
    bool operator==(const ChatEntry &) const = default;
};
