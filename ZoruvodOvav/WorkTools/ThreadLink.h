#pragma once

#include "Platform/Record.h"

#include <variant>

// Where a thread can be opened. It ends the summary of the call that started the thread.
struct ThreadLink {
    Q_GADGET

public:
    struct Session {
        QString id;
        bool operator==(const Session &) const = default;
    };
    struct ProjectChat {
        QString project;
        QString chat;
        bool operator==(const ProjectChat &) const = default;
    };
    struct TeamChat {
        QString team;
        QString chat;
        bool operator==(const TeamChat &) const = default;
    };
    std::variant<Session, ProjectChat, TeamChat> place;

    // "session/…", "project/…/…" or "team/…/…": what agents name the thread by.
    QString words() const;
    // The end of a summary that tells of the thread.
    QString mark() const { return " [thread:" + words() + ']'; }

    // A summary without its mark, and the link in it.
    static std::pair<QString, std::optional<ThreadLink>> parse(const QString &summary);
    bool operator==(const ThreadLink &) const = default;
};
