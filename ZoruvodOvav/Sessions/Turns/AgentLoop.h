#pragma once

#include "Providers/Provider.h"
#include "Tools/Tools.h"

// One turn of an agent against a model: the prompt goes out, the reply's tool calls are run and their results sent back, until a reply
// calls no tool.
namespace AgentLoop {

struct Turn {
    QString prompt{};
    QList<Attachment> attachments{};
    int maxRounds = 50; // of tool calls
    QString kind = "turn"; // what the usage log calls it
    std::optional<Model> model{}; // that answers; absent: the context's
};

struct Outcome {
    ProviderReply reply; // the last one; a failed reply ends the turn too
    QString said; // in all replies, also before tool calls
    Usage usage; // of all replies
    QList<Source> sources;
};

// What the turn cost is noted in the usage log, however it ends. Blocks; ends with `Cancelled` when its work is stopped, and with what a
// send fails with. `onEvent` may be called on any thread, several at once.
Outcome run(const Turn &turn, ProviderConversation &conversation, const ToolContext &context, const OnEvent &onEvent);

// Asks a model one thing, without its tools being run. What that cost is noted however it ends.
ProviderReply ask(const QString &prompt, const QList<Attachment> &attachments, ProviderConversation &conversation, const QString &kind,
    const Model &model, const ToolContext &context);

// One result for each call of a reply, in the calls' order, whatever happens. Look-ups that stand next to each other run together; once
// more than half of them are back, the others are given up on after the time of `straggle`, unless one of them had to ask the user.
using RunCall = std::function<ToolOutput(const ToolCall &, const ToolContext &)>;
QList<ToolResult> results(const QList<ToolCall> &calls, const ToolContext &context, std::chrono::seconds straggle, const RunCall &runCall,
    const OnEvent &onEvent);

}
