#include "Sessions/Turns/Undertaking.h"

#include "Platform/Task.h"

#include <gtest/gtest.h>

// Twelve pieces of work side by side, each of which hands on to three more and waits for them.
TEST(Undertaking, HasOnlySoManyRequestsOpenAtOnce)
{
    std::atomic<int> open = 0, most = 0, all = 0;
    const auto ask = [&] {
        Undertaking::request([&] {
            const int now = ++open;
            for (int before = most; now > before && !most.compare_exchange_weak(before, now);) { }
            sleepFor(std::chrono::milliseconds(5));
            --open;
            ++all;
        });
    };
    const auto side = [](int count, const std::function<void()> &work) {
        std::vector<Task<void>> tasks;
        for (int task = 0; task < count; ++task)
            tasks.emplace_back(work);
        for (Task<void> &task : tasks)
            task.get();
    };
    Undertaking::within([](const AgentEvent &) {},
        [&] {
            side(12, [&] {
                ask();
                side(3, ask);
                ask();
            });
        });
    EXPECT_EQ(all, 12 * 5);
    EXPECT_EQ(most, Undertaking::mostRequests);
}
