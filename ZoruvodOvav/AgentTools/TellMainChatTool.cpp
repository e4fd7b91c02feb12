#include "AgentTools/TellMainChatTool.h"

#include "Platform/Text.h"
#include "Sessions/Saved/MainChat.h"
#include "Sessions/Saved/SessionStore.h"

static constexpr qsizetype longestReport = 2000;

const ToolDefinition &TellMainChatTool::definition() const
{
    static const ToolDefinition definition{.name = "tell_main_chat",
        .description = "Report something from this session to your main chat with the user, which doesn't see what's said here. Use it "
                       "rarely, and only for what the main chat should know: a decision made, a piece of work finished (say where it is), "
                       "or something that stops the work. Not for progress, and not at the end of every session. Write it to stand on its "
                       "own, in a few sentences. It's read there with the user's next message.",
        .inputSchema = R"json({"type": "object", "properties": {
"report": {"type": "string", "description": "What the main chat should know, in a few sentences that stand on their own."}
}, "required": ["report"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString TellMainChatTool::summary(const ToolInput &input) const
{
    return Text::first(input.text("report"), 80);
}

ToolOutput TellMainChatTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString report = input.text("report");
    if (context.agent.isDefault())
        return ToolOutput::refused(
            "A main chat belongs to an agent, and this session has none, so there's nowhere to report to.", "No main chat");
    if (context.isMainChat)
        return ToolOutput::refused("This is the main chat: say it to the user here.", "This is the main chat");
    if (report.isEmpty())
        return ToolOutput::refused("Say what to report in `report`.", "Nothing to report");
    if (Text::isLongerThan(report, longestReport))
        return ToolOutput::refused(QString("That's %1 characters, and a report holds %2 at most. Say what matters, and where the rest is.")
                                       .arg(Text::count(report))
                                       .arg(longestReport),
            "Too long");
    const std::optional<SessionInfo> session = SessionStore().info(context.session);
    try {
        MainChats::report(
            report, session && !session->title.isEmpty() ? session->title : "a session", *context.outsideContent, context.agent);
    } catch (const Failure &failure) {
        return ToolOutput::refused("The report couldn't be left: " + failure.message(), "Not left");
    }
    return {.text = "Your main chat will be told with the user's next message there.", .summary = "Left for the main chat"};
}
