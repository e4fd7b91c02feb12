#include "Platform/Gate.h"
#include "Platform/Task.h"

#include <gtest/gtest.h>
#include <list>

TEST(Gate, LetsOneInAtATimeAndStoppedWaitersToo)
{
    SerialGate gate;
    int inside = 0, ran = 0, stopped = 0;
    std::list<Task<void>> waiting;
    gate.run([&] {
        for (int count = 0; count < 5; ++count)
            waiting.emplace_back([&] {
                gate.run([&] {
                    EXPECT_EQ(++inside, 1);
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                    stopped += WorkContext::current().stop.stop_requested();
                    ++ran;
                    --inside;
                });
            });
        waiting.front().cancel();
        EXPECT_EQ(ran, 0);
    });
    for (Task<void> &task : waiting)
        task.get();
    EXPECT_EQ(ran, 5);
    EXPECT_EQ(stopped, 1);
}
