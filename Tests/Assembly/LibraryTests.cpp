#include "Assembly/AllTools.h"
#include "Creations/Kinds/AllKinds.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/ThisProgram.h"
#include "Records/Blueprint.h"

#include <QDir>
#include <QRegularExpression>
#include <gtest/gtest.h>

// What agents are told by the blueprints that come with the program has to hold.
class Library : public testing::Test {
protected:
    const BlueprintCatalog catalog = Blueprints::discover({{Blueprint::Source::Builtin, ThisProgram::resource("library")}});
};

TEST_F(Library, IsWholeAndWithinTheLimitsOfBlueprints)
{
    EXPECT_EQ(catalog.problems, QStringList());
    EXPECT_EQ(catalog.blueprints.size(), QDir(ThisProgram::resource("library")).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size());
    for (const Blueprint &blueprint : catalog.blueprints) {
        // What a blueprint of ours may have that one made by an agent may not.
        QStringList problems = ExtensionKit::blueprintProblems(blueprint.name, ThisProgram::resource("library"));
        problems.removeIf([](const QString &problem) {
            return problem.contains("can't have") || problem.contains("can't use") || problem.startsWith("There's a built-in");
        });
        EXPECT_EQ(problems, QStringList()) << qPrintable(blueprint.name);
        EXPECT_TRUE(blueprint.description.contains("Use for ")) << qPrintable(blueprint.name);
    }
}

TEST_F(Library, UsesOnlyWhatWorks)
{
    QSet<QString> tools;
    for (const auto &tool : allTools())
        tools.insert(tool->definition().name);
    static const QRegularExpression toolName("(?<!\")\\b[a-z]+_[a-z_]+\\b(?!\\.)"); // in quotation marks they are words of files
    for (const Blueprint &blueprint : catalog.blueprints) {
        QString texts = blueprint.guidance;
        for (const Blueprint::Stage &stage : blueprint.stages) {
            const std::string where = (blueprint.name + ": " + stage.name).toStdString();
            EXPECT_LE(Text::count(stage.instructions), 8000) << where;
            for (const StageCheck &check : stage.checks)
                EXPECT_TRUE(AllKinds::check(check.kind)) << where;
            for (const QString &line : stage.build + stage.then) {
                const AllKinds::Step *step = AllKinds::step(StageSteps::read(line).kind);
                EXPECT_TRUE(!step || step->work || step->installs) << where << line.toStdString();
            }
            texts += stage.instructions;
        }
        for (auto names = toolName.globalMatch(texts); names.hasNext();)
            if (const QString name = names.next().captured(); !tools.contains(name))
                ADD_FAILURE() << blueprint.name.toStdString() << " names " << name.toStdString();
    }
}
