#pragma once

#include "Platform/Task.h"

#include <QEventLoop>
#include <QTest>
#include <gtest/gtest.h>

// Does work that waits as the application does it: in an errand, while the main thread's events go on. Gives what the work
// returns, or throws what it throws.
template <class Work>
auto awaited(Work work) -> std::invoke_result_t<Work>
{
    std::future<std::invoke_result_t<Work>> result;
    QEventLoop events;
    const Errand errand(std::move(work), [&](auto done) {
        result = std::move(done);
        events.quit();
    });
    events.exec();
    return result.get();
}

// Whether it comes true, while the program's events go on. All tests have the same patience: what a busy computer may need.
template <class Condition>
[[nodiscard]] bool eventually(Condition isTrue)
{
    const QDeadlineTimer end(30'000);
    while (!isTrue()) {
        if (end.hasExpired())
            return false;
        QTest::qWait(10); // `qWaitFor` wouldn't look as long as something happens
    }
    return true;
}

// Gives what must not happen the time to happen.
inline void waitInVain(int milliseconds = 100)
{
    QTest::qWait(milliseconds);
}

// What it says once it says the same for a tenth of a second: where something stands that was moving, say.
template <class Say>
auto settled(Say say)
{
    auto last = say();
    int times = 0;
    EXPECT_TRUE(eventually([&] {
        auto now = say();
        times = now == last ? times + 1 : 0;
        last = std::move(now);
        return times == 10;
    }));
    return last;
}

// Files know the second in which they were written.
inline void waitForTheNextSecond()
{
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    EXPECT_TRUE(eventually([&] { return QDateTime::currentSecsSinceEpoch() > now; }));
}
