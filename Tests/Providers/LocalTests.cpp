#include "Platform/Json.h"
#include "Platform/Task.h"
#include "Providers/Local.h"

#include <gtest/gtest.h>

static std::unique_ptr<ProviderConversation> chat(const QList<Json> &history = {})
{
    const auto tool = [](const QString &name) { return ToolDefinition{name, {}, "{}"}; };
    return Local().conversation({}, Local::placeholder(), {tool("read_file"), tool("get_current_date_time")}, {}, history);
}

static const OnUpdate ignore = [](const ProviderUpdate &) {};

TEST(Local, StreamsTheReplyAndKeepsIt)
{
    QString streamed;
    const auto conversation = chat();
    const ProviderReply reply = conversation->send("Hello  to\tyou", [&](const ProviderUpdate &update) {
        if (const auto *text = std::get_if<ProviderUpdate::Text>(&update.what))
            streamed += text->piece;
    });
    EXPECT_TRUE(reply.text.endsWith("You wrote 3 words: “Hello  to\tyou”."));
    EXPECT_EQ(streamed, reply.text);
    EXPECT_EQ(chat(conversation->history())->transcript(), conversation->transcript());
    EXPECT_EQ(conversation->transcriptCount(), 2);
}

TEST(Local, AsksForTheToolThatThePromptNames)
{
    const QList<std::pair<QString, QList<ToolCall>>> cases{
        {"Please READ notes/To do.md", {{{}, "read_file", R"({"path":"notes/To do.md"})"}}},
        {"update the file", {{{}, "get_current_date_time", "{}"}}},
        {"what I read", {}},
        {"run ls", {}},
    };
    for (const auto &[prompt, wanted] : cases) {
        QList<ToolCall> calls = chat()->send(prompt, ignore).toolCalls;
        for (ToolCall &call : calls)
            EXPECT_EQ(std::exchange(call.id, {}).size(), 13);
        EXPECT_EQ(calls, wanted) << qPrintable(prompt);
    }
}

TEST(Local, AnswersToolResults)
{
    const auto conversation = chat();
    EXPECT_EQ(conversation->send(QList<ToolResult>{{"1", "  yes\n"}, {"2", "no"}}, ignore).text, "The tool answered: yes · no");
    EXPECT_EQ(conversation->historyCount(), 2);
    EXPECT_EQ(conversation->transcriptCount(), 1);
}

TEST(Local, LeavesThePromptAfterAFailureAndACancelledReply)
{
    const auto conversation = chat();
    EXPECT_EQ(conversation->send("Fail!", ignore).http.status, 503);
    EXPECT_EQ(conversation->historyCount(), 1);
    Task slow([&] { conversation->send("slow", ignore); });
    while (conversation->historyCount() < 2) // answers while the reply still streams
        std::this_thread::yield();
    slow.cancel();
    EXPECT_THROW(slow.get(), Cancelled);
    EXPECT_EQ(conversation->historyCount(), 2);
    conversation->rewind(1);
    EXPECT_EQ(conversation->transcript(), (QList<TranscriptEntry>{{TranscriptEntry::Role::User, "Fail!"}}));
}

TEST(Local, PutsASummaryInThePlaceOfTheOldest)
{
    const auto conversation =
        chat({{{"role", "user"}, {"text", "a"}}, {{"role", "model"}, {"text", "b"}}, {{"role", "user"}, {"text", "c"}}});
    conversation->replaceHistory(2, "summary", "reply");
    using Role = TranscriptEntry::Role;
    EXPECT_EQ(conversation->transcript(), (QList<TranscriptEntry>{{Role::User, "summary"}, {Role::Model, "reply"}, {Role::User, "c"}}));
}
