#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Shared/InboxPlace.h"

#include <QPointer>
#include <QtQml/qqmlregistration.h>

// Somebody of the staff, by handle.
struct PersonnelChoice {
    Q_GADGET
public:
    enum class Kind { Agent, Person, Team };
    Q_ENUM(Kind)

    FIELD(Kind, kind)
    FIELD(QString, handle)
public:
    bool operator==(const PersonnelChoice &) const = default;
};

// A place that the main window shall open.
struct Summon {
    Q_GADGET
public:
    enum class Kind {
        One, // `who`
        Project, // `text` is its handle
        Chat, // the one at `place`; `text` is its title
        Conversation, // `live`
        Session, // `text` is the saved chat's ID
        Made, // `text` is the made thing's ID
        Request, // a new chat with `who`, an agent or a team, that begins with `text`; for anybody else nothing happens
        Inbox,
        Routines,
        Models
    };
    Q_ENUM(Kind)

    FIELD(Kind, kind)
    FIELD(QString, text)
    OPTIONAL_FIELD(PersonnelChoice, who)
    FIELD(InboxPlace, place)
    QPointer<QObject> live{}; // an open Conversation
};

// What other windows ask the main window for. It holds the latest request alone, until the window takes it.
class Summons : public QObject {
    Q_OBJECT
    OBSERVED(int, asked) // how many requests there were: it changes with each of them

public:
    // Those of the main window, which comes to the front with each.
    static Summons &shared();

    void ask(const Summon &wanted);
    // The request that waits, once.
    std::optional<Summon> take() { return std::exchange(wanted_, {}); }

private:
    std::optional<Summon> wanted_;
};
