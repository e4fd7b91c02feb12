#include "Tools/UserQuestion.h"

#include <QRegularExpression>

// With signs that turn the order of letters, a text can read as another command or file than the one that is meant. They are named instead.
static QString inOrder(QString text)
{
    static const QRegularExpression turning("[\\x{202A}-\\x{202E}\\x{2066}-\\x{2069}]");
    for (qsizetype at = text.indexOf(turning); at >= 0; at = text.indexOf(turning, at))
        text.replace(at, 1, "[U+" + QString::number(text[at].unicode(), 16).toUpper() + ']');
    return text;
}

static ApprovalRequest inOrder(ApprovalRequest request)
{
    for (QString *text : {&request.subject, &request.question, &request.plain})
        *text = inOrder(*text);
    if (request.preview)
        request.preview = inOrder(*request.preview);
    for (ApprovalChoice &choice : request.choices)
        choice = {.title = inOrder(choice.title), .detail = inOrder(choice.detail)};
    if (std::ranges::any_of(request.rules, [](const QString &rule) { return inOrder(rule) != rule; }))
        request.rules.clear(); // nobody could read what they allow
    return request;
}

ApprovalAnswer UserQuestion::ask(const ToolContext &context) const
{
    Hooks::fire(HookEvent::Kind::Approval, {{"tool", tool}, {"input", input}, {"question", request.question}}, context, call);
    ApprovalRequest asked = inOrder(request);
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
