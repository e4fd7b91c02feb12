#pragma once

#include "Sessions/Groups/TeamChats.h"

// The chats of a project: everybody on it sits in them, the members of its teams too. They lie in the project's folder and work like a
// team's. All of it reads files: never on the main thread.
namespace ProjectChats {

// Who sits in them. Without a lead of its own the Chief of Staff stands in.
TeamSeat seat(const Project &project, bool isMain = true);
std::optional<Agent> lead(const Project &project);

// The team that stands for the project's people. Its chats are the project's: `TeamChats` lists them and knows where they lie.
Team room(const Project &project);

QList<TeamChatInfo> list(const Project &project);
std::optional<TeamChatInfo> mainInfo(const Project &project);

// As those of `TeamChats`.
std::shared_ptr<TeamChat> open(const QString &id, const Project &project, const CallerContext &context);
std::shared_ptr<TeamChat> begin(const Project &project, const CallerContext &context, const QString &id = TeamChats::newID());
void remove(const QString &id, const Project &project);

}
