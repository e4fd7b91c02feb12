#pragma once

#include "Sessions/Groups/TeamChatFile.h"
#include "Sessions/Session.h"

// What happens in a team's chat, as it happens.
struct TeamChatEvent {
    struct Heard { // the user's message is in the record now
        bool operator==(const Heard &) const = default;
    };
    struct Speaking {
        QString handle;
        bool operator==(const Speaking &) const = default;
    };
    struct Step {
        QString handle;
        AgentEvent event;
        bool operator==(const Step &) const = default;
    };
    struct Said { // a reply, or a note of the chat's own
        ChatRecord::Entry line;
        bool operator==(const Said &) const = default;
    };
    std::variant<Heard, Speaking, Step, Said> what;
    bool operator==(const TeamChatEvent &) const = default;
};
using OnTeamChatEvent = std::function<void(const TeamChatEvent &)>;

// A chat of the user with a team of agents, or with everybody on a project; or one that agents hold among themselves. Each agent has a
// session of its own, and is told what was said since it last spoke. They speak one after the other and bring each other in by "@handle".
// `TeamChats` and `ProjectChats` open them. Several may stand on one chat: they take turns, and each begins from what was said by then.
class TeamChat {
public:
    using Line = ChatRecord::Entry; // a message, a reply, a tool step or a note; `from` is the agent's handle

    TeamChat(const Team &team, const QString &id, const CallerContext &context, const std::optional<Project> &project = {});

    const Team team; // in a project's chat, the one that stands for its people
    const std::optional<Project> project;
    const QString id;

    // These answer at once, also in the middle of a turn.
    bool isMain() const { return id == TeamChats::mainID; }
    QString title() const;

    // The last `count` lines before the newest `before`, the oldest first.
    QList<Line> latest(qsizetype count, qsizetype before = 0) const;

    // These block until the work is done, and end with `Cancelled` when it is stopped: what was said before stays. They fail when nobody
    // can answer. `onEvent` may be called on any thread, several at once.

    // The user says something. Gives what was answered.
    QList<Line> send(const Prompt &prompt, const OnTeamChatEvent &onEvent);

    // An agent says something to the members and teams that it names, or that its message mentions. What it has read counts as read here,
    // and the other way.
    struct Conference {
        QList<Line> said; // by the others
        bool isFull = false; // the chat has had all its replies
    };
    Conference confer(const Agent &agent, const QString &message, const QStringList &with, const QString &title, OutsideContent &read,
        const OnTeamChatEvent &onEvent);

    // The lead writes a brief, and another chat begins from it.
    TeamChatInfo breakOut(const QString &topic, const OnTeamChatEvent &onEvent);

    // Takes up what was said through another `TeamChat` of the same chat.
    void refresh() { file_.takeUpNewer(false); }
    void abandon() { file_.abandon(); } // its folder is somebody else's by now: nothing more is written there
    // Grows whenever that brought something new.
    qint64 revision() const { return file_.revision(); }

private:
    struct Waiting;
    struct Seat {
        std::shared_ptr<Session> session;
        TeamSeat as; // what it was opened for
    };
    struct Spoken {
        QList<Line> steps{};
        TurnResult turn{};
    };
    using Speech = std::function<TurnResult(Session &session, const OnEvent &onEvent)>;

    void takeOver(const OutsideContent &read);
    Line add(Line::Kind kind, const QString &text, const QString &from = {});

    TeamSeat roster() const;
    std::shared_ptr<Session> session(const Agent &agent, const TeamSeat &seat);
    QString heardBy(const QString &handle, bool tellsOfMore = true) const;
    QString reason(const Waiting &waiting, const TeamSeat &seat) const;
    Spoken speak(const Agent &agent, const TeamSeat &seat, const Speech &speech, const OnTeamChatEvent &onEvent);
    QList<Line> answers(QList<Waiting> &queue, const TeamSeat &seat, const Prompt &given, qint64 most, const QString &except,
        const OnTeamChatEvent &onEvent);
    Failure noLead(const TeamSeat &seat) const;

    TeamChatFile file_;
    const CallerContext context_;
    QMap<QString, Seat> seats_; // by agent; only the turn uses them
};
