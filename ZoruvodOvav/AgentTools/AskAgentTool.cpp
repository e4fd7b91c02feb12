#include "AgentTools/AskAgentTool.h"

#include "Platform/Text.h"

const ToolDefinition &AskAgentTool::definition() const
{
    static const ToolDefinition definition{.name = "ask_agent",
        .description = "Ask another of the user's agents (listed in your instructions under \"Other agents\") and get its reply. Use it "
                       "only when that agent is better suited than you to part of the task, and say why in reason; the user sees it. You "
                       "keep one conversation with each agent, so you can follow up. It can't see this conversation, so put everything it "
                       "needs in the message. Its own tool calls follow the user's permissions.",
        .inputSchema = R"json({"type": "object", "properties": {
"agent": {"type": "string", "description": "The agent's handle, e.g. @ada"},
"reason": {"type": "string", "description": "Why this agent rather than you, in a short phrase, e.g. it keeps the research notes"},
"message": {"type": "string", "description": "What to ask or tell it"}
}, "required": ["agent", "reason", "message"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

static QString mention(const QString &agent)
{
    return agent.startsWith('@') ? agent : '@' + agent;
}

QString AskAgentTool::summary(const ToolInput &input) const
{
    const QString reason = input.text("reason");
    return mention(input.text("agent")) + (reason.isEmpty() ? "" : " · " + reason);
}

ToolOutput AskAgentTool::run(const ToolInput &input, const ToolContext &context) const
{
    if (!context.conversations)
        return ToolOutput::refused("Asking other agents isn't available here.", "Not available");
    const QString agent = input.text("agent");
    const QString reply = context.conversations->ask(agent, input.text("message"), input.text("reason"), context);
    return {.text = mention(agent) + " replied:\n\n" + reply, .summary = "Replied: " + Text::words(reply).join(' ')};
}
