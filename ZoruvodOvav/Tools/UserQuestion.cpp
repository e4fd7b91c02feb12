#include "Tools/UserQuestion.h"

ApprovalAnswer UserQuestion::ask(const ToolContext &context) const
{
    Hooks::fire(HookEvent::Kind::Approval, {{"tool", tool}, {"input", input}, {"question", request.question}}, context, call);
    ApprovalRequest asked = request;
    asked.agent = context.agent.isDefault() ? "" : '@' + context.agent.handle;
    const BootClock::time_point begun = BootClock::now();
    const ApprovalAnswer answer = context.questions->run([&] {
        if (isSettled && isSettled())
            return ApprovalAnswer{ApprovalAnswer::Yes()};
        const ApprovalAnswer given = context.ask(asked);
        if (keep)
            keep(given);
        return given;
    });
    context.report({AgentEvent::Waited{tool, input, std::chrono::duration<double>(BootClock::now() - begun).count()}});
    throwIfCancelled();
    return answer;
}
