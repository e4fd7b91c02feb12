#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Records/Person.h"
#include "Records/Workspace.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(People, AreReadForgivinglyAndKeepTheirID)
{
    const QTemporaryDir workspace;
    const QString people = workspace.filePath("people");
    for (const char *handle : {"bo", "zoe", "Bad"})
        Files::makeFolder(people + '/' + handle);
    Files::write(people + "/bo/PERSON.md", "---\nname: Bo\nrole: Cook\naskable: No\ncontact:\n  Phone: 12\n  Email:\n---\n");
    Files::write(people + "/zoe/PERSON.md", "---\nyou: Yes\n---\nCall me. <!-- hint -->");
    Files::write(people + "/Bad/PERSON.md", "---\n---\n");
    const PeopleCatalog found = People::discover(people);
    ASSERT_EQ(found.people.size(), 2);
    EXPECT_EQ(found.people[0].handle, "zoe");
    EXPECT_EQ(found.people[0].notes, "Call me.");
    EXPECT_EQ(found.people[1].contacts, (QList<PersonContact>{{.label = "phone", .value = "12"}}));
    EXPECT_FALSE(found.people[1].isAskable);
    ASSERT_EQ(found.problems.size(), 1);
    EXPECT_TRUE(found.problems[0].startsWith("Bad: a handle needs lowercase letters, numbers and single hyphens ("));
    EXPECT_EQ(found.people[0].id.size(), 36);
    EXPECT_EQ(People::named("@@Zoe", people), found.people[0]);
}

TEST(People, AreMadeOnceAndCopiedIntoNewWorkspaces)
{
    const QTemporaryDir data;
    const QString people = data.filePath("people");
    const Person you =
        People::create({.name = "Zoë",
                           .handle = "zoe",
                           .role = "Owner\nyou: no",
                           .contacts = {{.label = "Mail\naskable: no", .value = "z@x\nid: 1"}, {.label = "Fax", .value = ""}},
                           .isYou = true},
            people);
    EXPECT_EQ(*Files::readText(you.file),
        "---\nid: " + you.id +
            "\nname: Zoë\nrole: \"Owner you: no\"\ndescription: \nyou: true\ncontact:\n  Mail askable no: \"z@x id: 1\"\n---\n\n"
            "<!--\nNotes for agents about working with Zoë go here: their time zone, what they decide,\n"
            "how they like to be asked. They're added to sessions' instructions with the settings\nabove. This comment isn't.\n-->\n");
    EXPECT_THROW(People::create({.name = "Zoë", .handle = "zoe"}, people), Failure);
    EXPECT_THROW(People::create({.name = "Me", .handle = "me", .isYou = true}, people), Failure);
    const Person quiet = People::change(you, {.notes = "Mornings only.", .isAskable = false});
    EXPECT_FALSE(quiet.isAskable);
    const Workspace team = Workspaces::create("Team", "team", "", "", data.path());
    EXPECT_EQ(People::you(team.folder + "/people")->notes, "Mornings only.");
}
