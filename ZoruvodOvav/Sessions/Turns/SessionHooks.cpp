#include "Sessions/Turns/SessionHooks.h"

#include "Tools/Hooks.h"

void SessionHooks::renew(ToolContext &context)
{
    const HookCatalog hooks = Hooks::load(Hooks::file());
    problems_ = hooks.problems;
    context.hooks = hooks.hooks;
}

QStringList SessionHooks::begin(const QString &prompt, const ToolContext &context)
{
    if (std::exchange(toldProblems_, problems_) != problems_ && !problems_.isEmpty())
        context.report({AgentEvent::Notice{"Some hooks couldn't be read: " + problems_.join(' ')}});
    const auto fire = [&](HookEvent::Kind kind) { return Hooks::fire(kind, {{"prompt", prompt}}, context).skills; };
    if (!std::exchange(hasStarted_, true))
        startSkills_ = fire(HookEvent::Kind::SessionStart);
    return startSkills_ + fire(HookEvent::Kind::Prompt);
}
