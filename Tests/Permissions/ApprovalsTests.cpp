#include "Permissions/Approvals.h"
#include "Platform/Task.h"
#include "Wait.h"

#include <gtest/gtest.h>

static ApprovalAnswer always(const QString &rule)
{
    return {ApprovalAnswer::Always{{rule}}};
}

TEST(Approvals, GivesEachAskerItsOwnAnswer)
{
    Approvals approvals;
    const auto ask = approvals.asker();
    Task first([&] { return ask({}); });
    ASSERT_TRUE(eventually([&] { return approvals.pending().size() == 1; }));
    Task second([&] { return ask({}); });
    ASSERT_TRUE(eventually([&] { return approvals.pending().size() == 2; }));
    const QUuid id = approvals.pending()[1].id;
    approvals.answer(id, always("a"));
    approvals.answer(id, always("b"));
    EXPECT_EQ(second.get(), always("a"));
    EXPECT_EQ(approvals.pending().size(), 1);
    approvals.refuseAll();
    EXPECT_TRUE(first.get().isNo());
}

TEST(Approvals, LeaveNobodyWaiting)
{
    auto approvals = std::make_unique<Approvals>();
    const auto ask = approvals->asker();
    Task stopped([&] { return ask({}); }), left([&] { return ask({}); });
    ASSERT_TRUE(eventually([&] { return approvals->pending().size() == 2; }));
    stopped.cancel();
    EXPECT_TRUE(stopped.get().isNo());
    EXPECT_TRUE(eventually([&] { return approvals->pending().size() == 1; }));
    approvals.reset();
    EXPECT_TRUE(left.get().isNo());
    std::atomic<bool> isAnswered = false;
    Task late([&] { isAnswered = ask({}).isNo(); });
    EXPECT_TRUE(eventually([&] { return isAnswered.load(); }));
}
