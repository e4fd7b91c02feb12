#pragma once

#include "Platform/Gate.h"

#include <QStringList>
#include <atomic>
#include <memory>

// What all sessions of one saved chat share, whichever window or agent they belong to: who speaks, and who writes the file.
class SessionFile {
public:
    static std::shared_ptr<SessionFile> at(const QString &path); // one for each path

    // Runs a turn when those before it have ended; Stop ends the wait. Work inside a turn can't begin another one here, which
    // would wait for itself: that fails with what the agent who asked for it, of `agent`, should know.
    template <class Work>
    auto turn(const QString &agent, Work &&work)
    {
        refuseInside(agent);
        return turns_.run([&] { return inside.with(around() << this, std::forward<Work>(work)); });
    }

    // Held from the reading of the file to the end of its writing.
    std::recursive_mutex writing;
    std::atomic<int> removals = 0; // of the file, by this program

private:
    using Entered = QList<const SessionFile *>;
    static const Bound<Entered> inside;
    static Entered around() { return inside.get() ? *inside.get() : Entered(); } // those in whose turn this work runs
    void refuseInside(const QString &agent) const;

    StoppableGate turns_;
};
