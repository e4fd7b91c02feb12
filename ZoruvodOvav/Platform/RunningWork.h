#pragma once

#include "Platform/Wait.h"

#include <QString>
#include <functional>

// Work that has to end before the folder that it belongs to can go: a turn in a workspace, a run of a routine, a service. The process
// keeps one list of it.
class RunningWork {
public:
    // In the list while it lives. `stop` owns all that it touches: it is called on any thread, perhaps twice, or just after the end.
    RunningWork(const QString &folder, std::function<void()> stop);
    RunningWork(const RunningWork &) = delete;
    ~RunningWork();

    // Runs the body as such work. To be stopped from here is the same to it as when the work around it is stopped. Where the folder is
    // about to go, it ends with `Cancelled` before it begins.
    template <class Body>
    static auto run(const QString &folder, Body &&body)
    {
        std::stop_source source;
        const auto stop = [source]() mutable { source.request_stop(); };
        struct Restore {
            std::stop_token outer = WorkContext::current().stop;
            ~Restore() { WorkContext::current().stop = outer; }
        } restore;
        const std::stop_callback pass(restore.outer, stop);
        WorkContext::current().stop = source.get_token();
        const RunningWork work(folder, stop);
        if (isLeaving(folder))
            throw Cancelled();
        return body();
    }

    // Stops all work that belongs to the folder, or to one in it, and waits until it has ended.
    static void end(const QString &folder);

    // The same for a folder that is then deleted: while this lives, no work begins there.
    class Leaving {
    public:
        explicit Leaving(const QString &folder);
        Leaving(const Leaving &) = delete;
        ~Leaving();

    private:
        const QString folder_;
    };

private:
    static bool isLeaving(const QString &folder);

    const QString folder_;
    const std::function<void()> stop_;
};
