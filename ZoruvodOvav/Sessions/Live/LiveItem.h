#pragma once

#include "Platform/Record.h"
#include "Tools/FileVersions.h"

#include <QDateTime>

// One thing that a running chat shows.
struct LiveItem {
    Q_GADGET
public:
    enum Kind { Thinking, Tool, Prompt, Reply, Notice, Summary }; // a summary stands for what was said earlier, in its place
    Q_ENUM(Kind)

    FIELD(int, id) // no other item of the chat has it: the list gives it
    FIELD(Kind, kind)
    FIELD(QString, text) // what was said; for a tool call, the tool's label
    FIELD(QStringList, files) // given with a prompt
    FIELD(QDateTime, at) // invalid when nobody knows
    FIELD(QString, speaker) // the agent's handle where several speak
    OPTIONAL_FIELD(double, seconds) // how long the thinking took
    FIELD(QString, input) // what a tool was called with, in a few words
    OPTIONAL_FIELD(QString, summary) // what came of the call; absent, like the next, while it is open
    OPTIONAL_FIELD(bool, succeeded)
    FIELD(double, waited) // how many seconds the call waited for the user's answer
    Q_PROPERTY(QString thoughtLabel READ thoughtLabel)
public:
    QList<KeptVersion> kept{}; // of the files that the call changed
    QStringList by{}; // the asked agents and drones through whom it came, the outermost first

    bool isOpen() const { return kind == Tool && !summary && !succeeded; }
    // `result` is the call's summary as it is kept, with the versions of files marked behind it.
    void close(const QString &result, bool hasSucceeded);

    // "Thought for 12 seconds"
    QString thoughtLabel() const;
    bool operator==(const LiveItem &) const = default;
};
