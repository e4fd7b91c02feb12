#pragma once

#include "Platform/Gate.h"
#include "Tools/AgentEvent.h"

#include <QStringList>
#include <atomic>
#include <memory>

// What all who have one saved chat open share, whichever window or agent they belong to: who speaks, and who writes the file.
class SessionFile {
public:
    static std::shared_ptr<SessionFile> at(const QString &path); // one for each path

    // Runs a turn when those before it have ended; Stop ends the wait. Work inside a turn can't begin another one here, which
    // would wait for itself, and neither can work that this chat waits for in its turn: that fails with `refusal`, for the agent who
    // asked for it. `tell` hears of the wait.
    template <class Work>
    auto turn(
        const QString &refusal, Work &&work, const OnEvent &tell = [](const AgentEvent &) {})
    {
        Wait wait(*this, refusal);
        const Entry entry(entered_);
        const bool waits = entry.before > 0; // perhaps for the user, who is asked something in another window
        if (waits)
            tell({AgentEvent::Status{"Waiting for an earlier message…"}});
        return turns_.run([&] {
            wait.end();
            if (waits)
                tell({AgentEvent::Status{}});
            return inside.with(around() << this, std::forward<Work>(work));
        });
    }

    // Held from the reading of the file to the end of its writing.
    std::recursive_mutex writing;
    std::atomic<int> removals = 0; // of the file, by this program

private:
    using Entered = QList<const SessionFile *>;
    static const Bound<Entered> inside;
    static Entered around() { return inside.get() ? *inside.get() : Entered(); } // those in whose turn this work runs

    struct Entry {
        std::atomic<int> &all;
        const int before = all++;
        explicit Entry(std::atomic<int> &all) : all(all) { }
        ~Entry() { --all; }
    };

    // Work that waits for its turn. While it does, the turns around it can't end.
    class Wait {
    public:
        Wait(const SessionFile &wanted, const QString &refusal);
        Wait(const Wait &) = delete;
        ~Wait() { end(); }
        void end();

    private:
        static std::mutex mutex; // guards what follows
        static QList<const Wait *> all; // in the whole program

        const SessionFile *const wanted_;
        const Entered around_ = around();
    };

    StoppableGate turns_;
    std::atomic<int> entered_ = 0; // that have their turn, or wait for it
};
