#pragma once

#include "Platform/Names.h"

#include <QMap>
#include <variant>

// Something that happened and that the user's own actions may follow.
struct HookEvent {
    enum class Kind {
        SessionStart,
        Prompt,
        ToolBefore,
        Approval,
        ToolAfter,
        SkillLoad,
        TurnEnd,
        TurnFail,
        SessionCompact,
        SessionDelete,
        AgentCreate,
        AgentDelete,
        ProjectCreate,
        ProjectDelete,
        CreationStart,
        CreationStage,
        CreationFinish,
        RoutineStart,
        RoutineEnd,
        RoutineFail,
    };

    Kind kind = Kind::SessionStart;
    QMap<QString, QString> values;

    // What a command that follows the event is told.
    QMap<QString, QString> environment() const;
    bool operator==(const HookEvent &) const = default;
};
template <>
inline constexpr auto namesOf<HookEvent::Kind> = std::array{
    "session.start",
    "prompt",
    "tool.before",
    "approval",
    "tool.after",
    "skill.load",
    "turn.end",
    "turn.fail",
    "session.compact",
    "session.delete",
    "agent.create",
    "agent.delete",
    "project.create",
    "project.delete",
    "creation.start",
    "creation.stage",
    "creation.finish",
    "routine.start",
    "routine.end",
    "routine.fail",
};

// One action of the user's own, from the workspace's "hooks.json".
struct Hook {
    struct Run {
        QString command;
        bool operator==(const Run &) const = default;
    };
    struct LoadSkill {
        QString name;
        bool operator==(const LoadSkill &) const = default;
    };
    struct Wake {
        QString handle;
        QString message;
        bool operator==(const Wake &) const = default;
    };

    QString event;
    std::optional<QString> agent; // "@ada", or "plain"
    std::optional<QString> tool; // "Terminal(git *)"
    std::variant<Run, LoadSkill, Wake> action;
    std::optional<QString> project;
    std::optional<QString> workspace;
    bool off = false;
    qint64 number = 0; // its place in the file, from 1

    QString summary() const;
    bool operator==(const Hook &) const = default;
};
