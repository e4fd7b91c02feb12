#include "Tools/UserQuestion.h"

#include "Formats/TurningSigns.h"

// As people can read it.
static ApprovalRequest readable(ApprovalRequest request)
{
    using TurningSigns::named;
    for (QString *text : {&request.subject, &request.question, &request.plain})
        *text = named(*text);
    if (request.preview)
        request.preview = named(*request.preview);
    for (ApprovalChoice &choice : request.choices)
        choice = {.title = named(choice.title), .detail = named(choice.detail)};
    if (std::ranges::any_of(request.rules, [](const QString &rule) { return named(rule) != rule; }))
        request.rules.clear(); // nobody could read what they allow
    return request;
}

ApprovalAnswer UserQuestion::ask(const ToolContext &context) const
{
    Hooks::fire(HookEvent::Kind::Approval, {{"tool", tool}, {"input", input}, {"question", request.question}}, context, call);
    ApprovalRequest asked = readable(request);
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

ToolOutput UserQuestion::refusal(const ApprovalAnswer &answer, const ToolOutput &byUser)
{
    const auto *no = std::get_if<ApprovalAnswer::No>(&answer.answer);
    if (!no || !no->chiefs)
        return byUser;
    const QString why = no->chiefs->isEmpty() ? "." : ": " + *no->chiefs;
    return ToolOutput::refused(
        "The Chief of Staff, deciding for the user, didn't allow this" + why, "Not allowed by the Chief of Staff" + why);
}
