#pragma once

#include "Permissions/Permissions.h"
#include "Platform/Programs/Wall.h"

// Whether the kernel can hold what a rule for files names. It knows only places, and no ".git/hooks" at any depth.
bool canHold(const QString &named);

// What the kernel keeps from a command line that runs only because a saved rule covers it, whatever the shell makes of its words: the
// user's keys and logins can't be read, and what runs by itself later can't be changed. A place that the rule speaks of stays open for it,
// and a program that needs a login of its own gets that one. Nothing when such a line may do anything.
std::optional<Wall> heldPlaces(const Permissions &permissions, const PermissionRequest &request, const QStringList &adding);

// The command that would have had no such limit, had it stood alone, since it gets its login then: "git pull" in "git pull && make". Empty
// when there is none.
QString wouldDoAlone(const QList<ShellCommand> &commands, const QString &refused);

// A line that was refused something there ("reach ~/.ssh") is asked about when it comes again in its session, so that the user's yes lets
// it run without the wall. If it did its work all the same, as a search does, that holds only for the next minutes. It is kept among the
// session's rules, by a word that no tool asks with.
void noteRefusal(SessionRules &session, const QString &line, const QString &refused, bool hasFailed);
QString refusedTo(const SessionRules &session, const QString &line); // empty when nothing was
