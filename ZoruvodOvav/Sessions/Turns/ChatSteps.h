#pragma once

#include "Sessions/Saved/ChatRecord.h"
#include "Tools/AgentEvent.h"

#include <QHash>
#include <mutex>

// The tool steps of a running turn, which its chat reads out afterwards. May be used from any thread.
class ChatSteps {
public:
    // `before` is the number of entries that the transcript held before the turn. `from` is the agent, in a group chat.
    explicit ChatSteps(qint64 before = 0, const QString &from = {}) : before_(before), from_(from) { }

    void add(const AgentEvent &event);

    struct Placed {
        ChatRecord::Entry step;
        qint64 after; // so many of the turn's entries after the prompt
        double waited; // seconds for the user's approval
    };
    QList<Placed> placed() const;
    QList<ChatRecord::Entry> entries() const;

private:
    const qint64 before_;
    const QString from_;

    mutable std::mutex mutex_; // guards what follows
    QList<Placed> placed_;
    qint64 said_ = 0; // the entries after the turn's prompt
    qsizetype begun_ = 0; // the steps that were there when the model began its last answer
    QHash<std::pair<QString, QString>, double> waits_; // of open calls, by the tool and its input
};
