#pragma once

#include "Shared/Outcome.h"

#include <optional>

// How the program is ended, and started again with its data or without.
namespace Quitting {

// At the user's wish. They are asked first where agents are at work, or web pages hold words that nobody has kept.
void quit();
void leaveToUpdate(const std::function<void()> &then);

// From the settings, where one goes to do so or was asked already: only about such words.
void quitKnowingly();
// The same, and starts it anew. When it can't start any more, this one goes on.
void restart(bool resetting, Outcome *outcome);

// Starts a build of it, which finds in PELLAR_RESET whether it is to forget everything first. Fails when that build can't run.
void start(const QString &program, bool resetting);

// Takes that from the environment, so that no other program finds it. Nothing in a usual start.
std::optional<QByteArray> takeRequest();

// Forgets all keys, data and preferences, and what web pages have kept; the data goes to the Trash. Fails with the first step that
// does, and leaves the rest as it is. Nothing else of the program may run meanwhile.
void reset();

}
