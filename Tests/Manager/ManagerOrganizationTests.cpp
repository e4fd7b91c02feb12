#include "Manager/Organization/ManagerOrganization.h"

#include <gtest/gtest.h>

// "  Ada: Writer · Lead |", as deep as it stands; a sign at the end for each line of the tree that goes on below.
static QStringList drawn(const ManagerOrganization &organization)
{
    QStringList lines;
    for (const OrgPlace &place : organization.tree()) {
        QString line = QString(place.depth * 2, ' ') + place.node.title + ": " + place.node.detail + ' ';
        for (const bool carriesOn : place.carriesOn)
            line += carriesOn ? '|' : '.';
        lines.append(line + (place.isLast ? "L" : "T"));
    }
    return lines;
}

TEST(ManagerOrganization, DrawsWhoAnswersToWhom)
{
    const Agent chief{.handle = "pellar", .name = "Pellar", .isChiefOfStaff = true}, ada{.handle = "ada", .name = "Ada", .role = "Writer"},
        bob{.handle = "bob", .name = "bob", .role = "writer"}, own{.handle = "own", .name = "Own", .role = "Writer", .projects = {"site"}};
    const Person you{.handle = "mara", .name = "Mara", .role = "Owner", .isYou = true}, jonas{.handle = "jonas", .name = "Jonas"};
    const Team press{.handle = "press", .name = "Press", .lead = "ada", .members = {{"gone", "Prints"}, {"ada", "Edits"}, {"jonas", ""}}};
    const Project site{.handle = "site", .name = "Site"};

    const auto organization =
        ManagerOrganization::of({own, bob, ada, chief}, {press, {.handle = "a2", .name = "A 2"}}, {jonas, you}, {site});
    EXPECT_EQ(drawn(organization),
        (QStringList{"Mara: Owner · You L", "  Pellar:  T", "    A 2: No members |T", "    Press: 3 members · led by @ada |T",
            "      Ada: Writer · Lead · Edits ||T", "      @gone: No one has this handle now ||T", "      Jonas:  ||L",
            "    bob: writer |T", "    Own: Writer · Site |L", "  Jonas:  L"}));
    EXPECT_EQ(organization.node("agent/own")->summon()->text, "site");
    EXPECT_FALSE(organization.node("team/press/gone")->summon());
    EXPECT_EQ(organization.counts().agents, 4);
    const QList<ManagerGroup> groups = organization.groups("Roles");
    QStringList roles;
    for (const ManagerRow &row : groups.first().rows)
        roles.append(row.title);
    EXPECT_EQ(roles, (QStringList{"Writer", "writer", "No Role", "Humans"}));

    // Without a Chief of Staff and a record of the user.
    const auto loose = ManagerOrganization::of({ada}, {{.handle = "a2", .name = "A 2"}}, {jonas}, {});
    EXPECT_EQ(drawn(loose), (QStringList{"You:  L", "  A 2: No members T", "  Ada: Writer T", "  Jonas:  L"}));
    EXPECT_FALSE(loose.node("you")->summon());
}
