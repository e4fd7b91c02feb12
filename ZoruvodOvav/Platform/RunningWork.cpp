#include "Platform/RunningWork.h"

#include "Platform/Files.h"

#include <QStringList>

static std::mutex mutex; // guards what follows
static std::condition_variable_any changed;
static QList<const RunningWork *> all;
static int changes = 0;
static QStringList leaving;

RunningWork::RunningWork(const QString &folder, std::function<void()> stop) : folder_(folder), stop_(std::move(stop))
{
    const std::lock_guard lock(mutex);
    all.append(this);
    ++changes;
    changed.notify_all();
}

RunningWork::~RunningWork()
{
    const std::lock_guard lock(mutex);
    all.removeOne(this);
    ++changes;
    changed.notify_all();
}

void RunningWork::end(const QString &folder)
{
    std::unique_lock lock(mutex);
    for (;;) {
        QList<std::function<void()>> stops;
        for (const RunningWork *work : all)
            if (Files::isAtOrIn(work->folder_, folder))
                stops.append(work->stop_);
        if (stops.isEmpty())
            return;
        const int seen = changes;
        lock.unlock();
        for (const std::function<void()> &stop : stops)
            stop();
        lock.lock();
        waitUntil(lock, changed, [&] { return changes != seen; }); // one has ended, or another began
    }
}

RunningWork::Leaving::Leaving(const QString &folder) : folder_(folder)
{
    {
        const std::lock_guard lock(mutex);
        leaving.append(folder);
    }
    try {
        end(folder);
    } catch (...) {
        const std::lock_guard lock(mutex);
        leaving.removeOne(folder);
        throw;
    }
}

RunningWork::Leaving::~Leaving()
{
    const std::lock_guard lock(mutex);
    leaving.removeOne(folder_);
}

bool RunningWork::isLeaving(const QString &folder)
{
    const std::lock_guard lock(mutex);
    return std::ranges::any_of(leaving, [&](const QString &gone) { return Files::isAtOrIn(folder, gone); });
}
