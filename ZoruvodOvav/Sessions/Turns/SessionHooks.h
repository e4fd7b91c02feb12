#pragma once

#include <QStringList>

struct ToolContext;

// What a session remembers of the user's hooks from one turn to the next.
class SessionHooks {
public:
    // Gives the context the hooks as they are now.
    void renew(ToolContext &context);

    // A turn begins: the user hears, once, of hooks that can't be read. Gives the skills that the hooks ask for; those for the start of
    // the session until a turn with them has held.
    QStringList begin(const QString &prompt, const ToolContext &context);
    void hold() { startSkills_.clear(); }

private:
    QStringList problems_, toldProblems_;
    bool hasStarted_ = false;
    QStringList startSkills_;
};
