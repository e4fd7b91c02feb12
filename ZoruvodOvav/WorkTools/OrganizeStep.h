#pragma once

#include "Platform/Json.h"
#include "Platform/Names.h"
#include "Tools/ToolInput.h"

// One thing to do in the workspace, as a model gives it.
struct OrganizeStep {
    enum class Kind { List, CreateProject, CreateTeam, CreateAgent, CreatePerson, AddMember, RemoveMember, SetLead, SetBrief };

    Kind kind = Kind::List;
    Json fields{};

    // Those of a call's input. What isn't one is left out.
    static QList<OrganizeStep> read(const ToolInput &input);
    // A handle without its "::" or "@", in lowercase.
    static QString bare(const QString &handle);

    bool isChange() const { return kind != Kind::List; }
    QString text(const char *key) const; // empty when it is no text
    QStringList handles(const char *key) const;
    QString handle() const; // the one given, or one made from the name
    QStringList missing() const; // the keys that it needs and lacks

    // What people read: one line, and what more there is to know.
    QString title() const;
    QString detail() const;
    QString summary() const; // "create project Café website"
};
template <>
inline constexpr auto namesOf<OrganizeStep::Kind> = std::array{
    "list", "create_project", "create_team", "create_agent", "create_person", "add_member", "remove_member", "set_lead", "set_brief"};
