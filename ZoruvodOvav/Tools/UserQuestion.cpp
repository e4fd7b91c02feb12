#include "Tools/UserQuestion.h"

#include "Formats/TurningSigns.h"

#include <QRegularExpression>

// Empty lines would push what follows them out of the box in which the user reads it.
static QString withoutGaps(QString text)
{
    static const QRegularExpression gap("\\R(?:[\\h\\x{200B}-\\x{200D}\\x{2060}\\x{FEFF}]*\\R){2,}"), lineEnd("\\R");
    for (QRegularExpressionMatch found = gap.match(text); found.hasMatch(); found = gap.match(text))
        text.replace(
            found.capturedStart(), found.capturedLength(), QString("\n[%1 empty lines]\n").arg(found.captured().count(lineEnd) - 1));
    return text;
}

// As people can read it.
static ApprovalRequest readable(ApprovalRequest request)
{
    using TurningSigns::named;
    for (QString *text : {&request.question, &request.plain})
        *text = named(*text).simplified(); // a file's name may have lines that look like the program's own
    request.subject = withoutGaps(named(request.subject));
    if (request.preview)
        request.preview = withoutGaps(named(*request.preview));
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
