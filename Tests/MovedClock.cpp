#include "MovedClock.h"

#include <atomic>
#include <sys/time.h>

static std::atomic<qint64> ahead = 0; // milliseconds

// Qt asks the C library, and finds this first.
extern "C" int gettimeofday(timeval *now, void *) noexcept
{
    timespec time;
    ::clock_gettime(CLOCK_REALTIME, &time);
    const qint64 microseconds = time.tv_sec * 1'000'000 + time.tv_nsec / 1000 + ahead * 1000;
    *now = {microseconds / 1'000'000, microseconds % 1'000'000};
    return 0;
}

MovedClock::~MovedClock()
{
    ahead = 0;
}

void MovedClock::set(const QDateTime &now)
{
    ahead += QDateTime::currentDateTimeUtc().msecsTo(now);
}
