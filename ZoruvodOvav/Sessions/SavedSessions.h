#pragma once

#include "Sessions/Session.h"

// Saved sessions that go on, or go.
namespace SavedSessions {

// Carries one on. `chain` names the agents that ask each other; without one the user speaks.
std::shared_ptr<Session> open(const QString &id, const SessionStore &store, const std::function<QString(const Model &)> &apiKey,
    const CallerContext &context, const std::optional<QStringList> &chain = {});

// Deletes one. The user's hooks are told first.
void remove(const QString &id, const SessionStore &store, const ToolContext &context);

}
