#pragma once

#include "Platform/Observed.h"
#include "Platform/Record.h"
#include "Shared/Chats/InboxPlace.h"

#include <QPointer>
#include <QQmlEngine>
#include <functional>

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
template <>
inline constexpr auto namesOf<PersonnelChoice::Kind> = std::array{"agent", "person", "team"};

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
        Request, // a new chat with `who` that begins with `text`, in `workspace`
        Bundle, // `text` is the knowledge bundle's key
        Skill, // `text` is its name
        Inbox,
        Routines,
        Models,
        Settings // `text` names the page; empty for the one that was open last
    };
    Q_ENUM(Kind)

    FIELD(Kind, kind)
    FIELD(QString, text)
    OPTIONAL_FIELD(PersonnelChoice, who)
    FIELD(InboxPlace, place)
    QPointer<QObject> live{}; // an open Conversation
    QString workspace{}; // its handle
    std::function<void(bool hasBegun)> answered{}; // of a request: told once, whatever comes of it
};

// What other windows ask the main window for. It holds the latest request alone, until the window takes it.
// Views make their requests here, whoever carries them out:    page.asked(Summons.project("site"))
class Summons : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    OBSERVED(int, asked) // how many requests there were: it changes with each of them

public:
    // Those of the main window, which comes to the front with each.
    static Summons &shared();
    static Summons *create(QQmlEngine *, QJSEngine *);

    Q_INVOKABLE void ask(const Summon &wanted);
    // The request that waits, once.
    std::optional<Summon> take() { return std::exchange(wanted_, {}); }

    Q_INVOKABLE static Summon agent(const QString &handle) { return one(PersonnelChoice::Kind::Agent, handle); }
    Q_INVOKABLE static Summon person(const QString &handle) { return one(PersonnelChoice::Kind::Person, handle); }
    Q_INVOKABLE static Summon team(const QString &handle) { return one(PersonnelChoice::Kind::Team, handle); }
    Q_INVOKABLE static Summon project(const QString &handle) { return {.kind = Summon::Kind::Project, .text = handle}; }
    Q_INVOKABLE static Summon chat(const InboxPlace &place, const QString &title)
    {
        return {.kind = Summon::Kind::Chat, .text = title, .place = place};
    }
    Q_INVOKABLE static Summon mainChat(const QString &agent)
    {
        return {.kind = Summon::Kind::Chat, .place = {InboxPlace::Kind::AgentMain, agent}};
    }
    Q_INVOKABLE static Summon conversation(QObject *live) { return {.kind = Summon::Kind::Conversation, .live = live}; }
    Q_INVOKABLE static Summon session(const QString &id) { return {.kind = Summon::Kind::Session, .text = id}; }
    Q_INVOKABLE static Summon made(const QString &id) { return {.kind = Summon::Kind::Made, .text = id}; }
    static Summon request(const QString &text, const PersonnelChoice &who, const QString &workspace)
    {
        return {.kind = Summon::Kind::Request, .text = text, .who = who, .workspace = workspace};
    }
    Q_INVOKABLE static Summon bundle(const QString &key) { return {.kind = Summon::Kind::Bundle, .text = key}; }
    Q_INVOKABLE static Summon skill(const QString &name) { return {.kind = Summon::Kind::Skill, .text = name}; }
    Q_INVOKABLE static Summon inbox() { return {.kind = Summon::Kind::Inbox}; }
    Q_INVOKABLE static Summon routines() { return {.kind = Summon::Kind::Routines}; }
    Q_INVOKABLE static Summon models() { return {.kind = Summon::Kind::Models}; }
    Q_INVOKABLE static Summon settings(const QString &page = {}) { return {.kind = Summon::Kind::Settings, .text = page}; }

private:
    Summons() = default;
    static Summon one(PersonnelChoice::Kind kind, const QString &handle)
    {
        return {.kind = Summon::Kind::One, .who = PersonnelChoice{kind, handle}};
    }

    std::optional<Summon> wanted_;
};
