#pragma once

#include "Platform/JsonName.h"
#include "Platform/Names.h"
#include "Platform/Record.h"

// Where in a workspace a chat lives.
struct InboxPlace {
    Q_GADGET
public:
    enum class Kind { AgentMain, TeamMain, TeamChat, ProjectMain, ProjectChat, Session, Nowhere };
    Q_ENUM(Kind)

    Kind kind = Kind::Nowhere;
    QString whose{}; // the handle of the agent, team or project; for a session, its ID
    QString chat{}; // its ID, for those that aren't the main chat of a team or project

    // The same for one chat wherever it is named; empty for one that lives nowhere.
    QString chatID() const;

    Json json() const;
    static std::optional<InboxPlace> read(const Json &json);
    bool operator==(const InboxPlace &) const = default;
};
template <>
inline constexpr auto namesOf<InboxPlace::Kind> =
    std::array{"agentMain", "teamMain", "teamChat", "projectMain", "projectChat", "session", "nowhere"};
