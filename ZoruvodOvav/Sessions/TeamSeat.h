#pragma once

#include "Records/Project.h"
#include "Records/Team.h"

// Who sits in the group chat of a team or of a project.
struct TeamSeat {
    static constexpr int mostReplies = 6; // in a row, before the chat waits for the user
    static constexpr int mostRepliesOfAgents = 12; // in a chat that an agent began: it ends then

    Team team; // in a project's chat, the one that stands for its people
    QString lead; // the agent who answers for the team, or empty
    QList<Participant<Agent>> members; // who can speak
    bool isMain = false; // the main chat, not one beside it
    std::optional<Project> project;
    QList<Participant<Team>> teams; // the project's
    QString startedBy; // an agent, or empty for the user

    // The handles of the teams whose lead sits here, with that lead.
    QMap<QString, QString> spokenFor() const;
    bool operator==(const TeamSeat &) const = default;
};
