#include "Platform/Json.h"
#include "Sessions/Turns/AgentLoop.h"

#include "Platform/Task.h"
#include "Providers/Local.h"
#include "Tools/PlayedTool.h"
#include "Tools/UserQuestion.h"
#include "Wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// A model that answers from a script, and keeps the results that it was sent.
class ScriptedConversation : public ProviderConversation {
public:
    explicit ScriptedConversation(const QList<ProviderReply> &replies) : replies_(replies) { }

    ProviderReply send(const QString &, const QList<Attachment> &, const OnUpdate &onUpdate) override
    {
        if (searches)
            onUpdate({ProviderUpdate::ToolResult{.name = "WebSearch", .input = {}, .summary = {}}});
        return next();
    }
    ProviderReply send(const QList<ToolResult> &toolResults, const OnUpdate &) override
    {
        results.append(toolResults);
        return next();
    }
    QList<Json> history() const override { return {}; }
    qsizetype historyCount() const override { return 0; }
    void rewind(qsizetype) override { }
    QByteArray newestWith(const QByteArray &) const override { return {}; }
    QList<TranscriptEntry> transcript() const override { return {}; }
    qsizetype transcriptCount() const override { return 0; }
    void replaceHistory(qsizetype, const QString &, const QString &) override { }

    QList<QList<ToolResult>> results;
    bool searches = false; // the vendor looks in the web by itself

private:
    ProviderReply next() { return replies_.takeFirst(); }
    QList<ProviderReply> replies_;
};

class Loop : public testing::Test {
protected:
    Loop()
    {
        const auto run = [this](const QString &input, const ToolContext &context) { return ran(input, context); };
        Tools::handOver({std::make_shared<PlayedLookup>("look", "Look", run), std::make_shared<PlayedTool>("read_file", "Read", run),
            std::make_shared<PlayedTool>("do", "Do", run)});
        context.usage = UsageRecord{folder.filePath("usage.jsonl")};
    }
    ~Loop() override { Tools::handOver({}); }

    // A call for each word: "look", "do"; its ID and its input say its place.
    static QList<ToolCall> calls(const QString &tools)
    {
        QList<ToolCall> calls;
        for (const QString &tool : tools.split(' '))
            calls.append({QString::number(calls.size()), tool, QString::number(calls.size())});
        return calls;
    }
    static ProviderReply reply(const QString &tools = {})
    {
        return {
            .http = {.status = 200}, .usage = {.input = 10, .output = 1}, .toolCalls = tools.isEmpty() ? QList<ToolCall>() : calls(tools)};
    }
    // "0 done, 1 done": the results as the model gets them.
    static QString told(const QList<ToolResult> &results)
    {
        QStringList told;
        for (const ToolResult &result : results)
            told.append(result.id + ' ' + result.output);
        return told.join(", ");
    }

    AgentLoop::Outcome turn(ProviderConversation &conversation, int maxRounds = 50)
    {
        return AgentLoop::run({.prompt = "Hello", .maxRounds = maxRounds, .model = Local::placeholder()}, conversation, context, onEvent);
    }
    QString results(const QString &tools, std::chrono::seconds straggle)
    {
        return told(AgentLoop::results(calls(tools), context, straggle, Tools::run, onEvent));
    }

    QTemporaryDir folder;
    ToolContext context;
    PlayedTool::Run ran = [](const QString &, const ToolContext &) { return ToolOutput{.text = "done"}; };

    void waitFor(const QString &event)
    {
        std::unique_lock lock(mutex);
        waitUntil(
            lock, changed, [&] { return events.contains(event); }, BootClock::now() + std::chrono::seconds(20));
    }

    std::mutex mutex; // events come on any thread
    std::condition_variable_any changed;
    QStringList events; // "+Look 0" for a call, "-Look 0" for its result
    const OnEvent onEvent = [this](const AgentEvent &event) {
        const std::lock_guard lock(mutex);
        if (const auto *call = std::get_if<AgentEvent::ToolCall>(&event.what))
            events.append('+' + call->name + ' ' + call->input);
        else if (const auto *result = std::get_if<AgentEvent::ToolResult>(&event.what))
            events.append('-' + result->name + ' ' + result->input);
        else if (const auto *notice = std::get_if<AgentEvent::Notice>(&event.what))
            events.append(notice->text);
        changed.notify_all();
    };
};

}

TEST_F(Loop, AnswersEveryCallInOrderWhateverBecomesOfIt)
{
    ran = [this](const QString &input, const ToolContext &) {
        if (input == "0") // it comes back after the one beside it
            waitFor("-Look 1");
        if (input == "2")
            throw Failure("It broke.");
        return ToolOutput{.text = "done"};
    };
    ScriptedConversation conversation({reply("look look do nothing look"), reply()});
    EXPECT_EQ(turn(conversation).usage, (Usage{.input = 20, .output = 2}));
    ASSERT_EQ(conversation.results.size(), 1);
    EXPECT_EQ(told(conversation.results[0]), "0 done, 1 done, 2 Error: It broke., 3 Error: there is no tool named nothing here., 4 done");
    EXPECT_EQ(events.join(", "), "+Look 0, +Look 1, -Look 1, -Look 0, +Do 2, -Do 2, +nothing 3, -nothing 3, +Look 4, -Look 4");
    const QList<UsageEntry> paid = context.usage->entries();
    ASSERT_EQ(paid.size(), 2); // the first before its tools ran, which may take hours
    EXPECT_EQ(paid[0].usage.input + paid[1].usage.input, 20);
}

TEST_F(Loop, EndsAtItsLimitWithEveryCallAnswered)
{
    ScriptedConversation conversation({reply("do"), reply("do do"), reply("do")});
    EXPECT_EQ(turn(conversation, 1).reply.toolCalls.size(), 1);
    ASSERT_EQ(conversation.results.size(), 2);
    ASSERT_EQ(conversation.results[1].size(), 2);
    EXPECT_TRUE(conversation.results[1][1].output.startsWith("Not run: this turn has used all 1 of its rounds"));
    EXPECT_EQ(events.size(), 3);
}

TEST_F(Loop, TakesCareOnceTheVendorHasSearchedTheWeb)
{
    ScriptedConversation conversation({reply("do"), reply()});
    conversation.searches = true;
    bool isMarked = false;
    ran = [&](const QString &, const ToolContext &context) {
        isMarked = context.outsideContent->outside();
        return ToolOutput{.text = "done"};
    };
    turn(conversation);
    EXPECT_TRUE(isMarked);
}

TEST_F(Loop, AFailedReplyIsTheLast)
{
    ScriptedConversation conversation({{.http = {.status = 500}, .toolCalls = calls("do")}});
    EXPECT_EQ(turn(conversation).reply.http.status, 500);
    EXPECT_TRUE(events.isEmpty());
}

TEST_F(Loop, StartsNoCallAfterStop)
{
    std::atomic<int> started = 0;
    ran = [&](const QString &, const ToolContext &) -> ToolOutput {
        ++started;
        sleepFor(std::chrono::hours(1));
        return {};
    };
    for (const QString tools : {"do do do", "look look look"}) {
        started = 0;
        Task work([&] { return results(tools, std::chrono::seconds(5)); });
        ASSERT_TRUE(eventually([&] { return started == (tools.startsWith("do") ? 1 : 3); }));
        work.cancel();
        EXPECT_EQ(work.get(), "0 Stopped, 1 Stopped, 2 Stopped");
    }
    ScriptedConversation conversation({reply("do")});
    Task whole([&] { turn(conversation); });
    ASSERT_TRUE(eventually([&] { return started == 4; }));
    whole.cancel();
    EXPECT_THROW(whole.get(), Cancelled);
}

TEST_F(Loop, GivesUpOnASlowLookupUnlessTheUserWasAsked)
{
    bool asks = false;
    context.ask = [](const ApprovalRequest &) { return ApprovalAnswer(); };
    ran = [&](const QString &input, const ToolContext &context) {
        if (asks && input == "0")
            UserQuestion().ask(context);
        if (input == "1")
            sleepFor(std::chrono::milliseconds(asks ? 100 : 3'600'000));
        return ToolOutput{.text = "done"};
    };
    EXPECT_EQ(results("look look look", std::chrono::seconds(0)),
        "0 done, 1 Not waited for: the other lookups asked for with it were back, and this one was still going 0 seconds later. Go on with "
        "what came; ask for this one again by itself only if it's needed., 2 done");
    asks = true;
    EXPECT_EQ(results("look look look", std::chrono::seconds(0)), "0 done, 1 done, 2 done");
}

TEST_F(Loop, TalksWithThePlaceholder)
{
    const auto conversation = Local().conversation({}, Local::placeholder(), Tools::definitions(), {});
    const AgentLoop::Outcome outcome = AgentLoop::run({.prompt = "read a.txt"}, *conversation, context, onEvent);
    EXPECT_EQ(outcome.reply.text, "The tool answered: done");
    EXPECT_EQ(events.join(", "), R"(+Read {"path":"a.txt"}, -Read {"path":"a.txt"})");
}
