#include "Platform/Files.h"
#include "Records/Skills.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Skills, AreFoundOnceAndSayWhatIsWrongWithThem)
{
    const QTemporaryDir folder;
    const auto write = [&](const QString &name, const QByteArray &settings) {
        Files::makeFolder(folder.filePath(name));
        Files::write(folder.filePath(name + "/SKILL.md"), "---\n" + settings + "\n---\nDo it.");
    };
    write("mine/grilling", "description: For steaks\nallowed-tools: Bash(git add:*), Read, Write(src/**) WebSearch Glob");
    write("built/grilling", "name: grilling\ndescription: Hidden");
    write("built/silent", "name: silent");
    write("built/Odd", "name: Odd--one\ndescription: Odd");
    const SkillCatalog catalog =
        Skills::discover({{Skill::Source::User, folder.filePath("mine")}, {Skill::Source::Builtin, folder.filePath("built")}});
    ASSERT_EQ(catalog.skills.size(), 2);
    EXPECT_EQ(catalog.skills[0].allowRules, (QStringList{"Terminal(git add *)", "Read", "Edit(src/**)"}));
    EXPECT_EQ(catalog.skills[0].unsupportedTools, QStringList{"Glob"});
    EXPECT_EQ(catalog.skills[0].warnings, QStringList{"It has no name, so its folder's name is used."});
    EXPECT_EQ(catalog.skills[1].warnings.size(), 2);
    ASSERT_EQ(catalog.problems.size(), 2);
    EXPECT_TRUE(catalog.problems[0].contains("grilling in "));
    EXPECT_TRUE(catalog.problems[1].endsWith("/SKILL.md has no description."));

    Files::write(folder.filePath("mine/grilling/rub.md"), "salt");
    const QString content = Skills::content(catalog.skills[0]);
    EXPECT_TRUE(content.startsWith("<skill_content name=\"grilling\">\nDo it.\n\nSkill folder: "));
    EXPECT_TRUE(content.endsWith("<skill_resources>\n  <file>rub.md</file>\n</skill_resources>\n</skill_content>"));

    SkillSet set(catalog.skills, {"gone"});
    EXPECT_TRUE(set.load("grilling"));
    EXPECT_FALSE(set.load("grilling"));
    EXPECT_EQ(set.allowRules().size(), 5);
}
