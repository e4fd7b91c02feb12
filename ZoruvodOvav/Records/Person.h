#pragma once

#include "Platform/Record.h"

#include <QStringList>

struct PersonContact {
    Q_GADGET
    FIELD(QString, label) // "phone"
    FIELD(QString, value)
public:
    bool operator==(const PersonContact &) const = default;
};

// The user, or somebody whom the agents work with: one folder with its PERSON.md.
struct Person {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, role)
    FIELD(QString, description)
    FIELD(QList<PersonContact>, contacts) // by label
    FIELD(QString, notes) // for agents, on working with them
    FIELD(bool, isYou) // the user
    FIELD(QString, file) // its PERSON.md
    FIELD(bool, isAskable) // by agents
    Q_PROPERTY(QString label READ label)
    Q_PROPERTY(QString labelWithRole READ labelWithRole)
public:
    QString label() const { return name + " (@" + handle + ")"; }
    QString labelWithRole() const { return role.isEmpty() ? label() : label() + " · " + role; }
    bool operator==(const Person &) const = default;
};

struct PeopleCatalog {
    QList<Person> people; // the user first
    QStringList problems; // one sentence for each record that can't be read
};

// Their handles are found with or without "@", in any letter case.
namespace People {

// Where the current workspace keeps them.
QString folder();

PeopleCatalog discover(const QString &folder = People::folder());
// One person's folder. Fails with the sentence that `problems` would have. Gives the record an ID if it has none.
Person read(const QString &folder);
std::optional<Person> named(const QString &handle, const QString &folder);
std::optional<Person> you(const QString &folder);

struct New {
    QString name{};
    QString handle{};
    QString role{};
    QString description{};
    QList<PersonContact> contacts{};
    bool isYou = false;
    bool isAskable = true;
};
Person create(const New &wanted, const QString &folder);

struct Change { // what is absent stays as it is
    std::optional<QString> name{};
    std::optional<QString> role{};
    std::optional<QString> description{};
    std::optional<QString> notes{};
    std::optional<bool> isAskable{};
};
Person change(const Person &person, const Change &change);
void remove(const Person &person, bool trashes);

// Gives a workspace the user's own record from another, unless it has one or the handle is taken there. Never fails.
void copyYou(const QString &from, const QString &to);

}
