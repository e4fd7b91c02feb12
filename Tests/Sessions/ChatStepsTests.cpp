#include "Sessions/Turns/ChatSteps.h"

#include <gtest/gtest.h>

// The stages of one creation are finished by calls that look the same.
TEST(ChatSteps, TellHowLongEachCallWaited)
{
    ChatSteps steps;
    for (const double seconds : {3, 0, 4}) {
        steps.add({AgentEvent::Waited{"Stage", "film", seconds}});
        steps.add({AgentEvent::ToolResult{"Stage", "film", "Finished", true}});
    }
    QList<double> waited;
    for (const ChatSteps::Placed &each : steps.placed())
        waited.append(each.waited);
    EXPECT_EQ(waited, (QList<double>{3, 0, 4}));
}
