#pragma once

#include "Keyring.h"
#include "Platform/Trouble.h"

// Runs a test's body with a desktop's services around it: calendars, mail accounts and whatever else starts itself over the session bus.
// GLib knows one such bus in the life of a process, so each body has a process of its own.
template <class Body>
void withDesktop(Body body)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [&] {
        {
            qputenv("TZ", "UTC"); // the hours that the tests expect, wherever they run
            tzset();
            const Keyring bus;
            EXPECT_EQ(troubleWith(body), "");
        }
        const testing::TestResult &result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        for (int part = 0; part < result.total_part_count(); ++part)
            if (const testing::TestPartResult &failure = result.GetTestPartResult(part); failure.failed())
                std::fprintf(stderr, "%s:%d: %s\n", failure.file_name(), failure.line_number(), failure.message());
        std::_Exit(result.Failed());
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}
