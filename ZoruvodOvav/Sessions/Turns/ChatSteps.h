#pragma once

#include "Sessions/Saved/ChatRecord.h"

#include <QHash>
#include <mutex>

// The tool steps of a running turn, which its session reads out afterwards. May be used from any thread.
class ChatSteps {
public:
    // A step, and how many of the turn's entries after the prompt had come before it.
    using Placed = std::pair<ChatRecord::Entry, qint64>;

    void add(const ChatRecord::Entry &step)
    {
        const std::lock_guard lock(mutex_);
        placed_.append({step, said_});
    }
    // The turn now has so many entries after its prompt.
    void reach(qint64 said)
    {
        const std::lock_guard lock(mutex_);
        said_ = std::max(said_, said);
    }
    // The model begins to answer a request. Anew: what it had done for the same request counts no more.
    void begin(bool isAnew)
    {
        const std::lock_guard lock(mutex_);
        if (isAnew)
            placed_.resize(begun_);
        begun_ = placed_.size();
    }
    QList<Placed> placed() const
    {
        const std::lock_guard lock(mutex_);
        return placed_;
    }

    // How long the calls of a tool with the same input waited for the user's approval, all together.
    void noteWait(const QString &tool, const QString &input, double seconds)
    {
        const std::lock_guard lock(mutex_);
        waits_[{tool, input}] += seconds;
    }
    double waited(const QString &tool, const QString &input) const
    {
        const std::lock_guard lock(mutex_);
        return waits_.value({tool, input});
    }

private:
    mutable std::mutex mutex_;
    QList<Placed> placed_;
    qint64 said_ = 0;
    qsizetype begun_ = 0;
    QHash<std::pair<QString, QString>, double> waits_;
};
