#include "Failing.h"
#include "FolderTest.h"
#include "Records/Creation.h"

class BlueprintRecords : public FolderTest {
protected:
    QString problem(const QByteArray &stage)
    {
        write("odd/BLUEPRINT.md", "---\ndescription: x\n---");
        write("odd/stages/1-draft.md", stage);
        return failure([&] { Blueprints::read(folder.filePath("odd"), Blueprint::Source::User); });
    }
};

TEST_F(BlueprintRecords, AreReadWithTheirStagesInOrder)
{
    write("mine/deck/BLUEPRINT.md", "---\ndescription:\n  - Makes\n  - decks\nserve: /tmp/site\n---\nBe brief.");
    write("mine/deck/stages/10-polish.md", "---\nproduces: [a b]\napprove: Yes\nchecks: run make\n---\nPolish.");
    write("mine/deck/stages/2-draft-one.md",
        "---\nproduces: index.html assets\nchecks:\n  - words notes.md 5\n  - shown app.json\n---\nDraft.");
    write("mine/deck/stages/notes.md", "");
    write("mine/My Deck/BLUEPRINT.md", "");
    write("mine/other/README.md", "");
    write("built/deck/BLUEPRINT.md", "---\ndescription: Hidden\n---");
    write("built/deck/stages/1-draft.md", "---\nproduces: x\n---\nDraft.");
    const BlueprintCatalog catalog =
        Blueprints::discover({{Blueprint::Source::User, folder.filePath("mine")}, {Blueprint::Source::Builtin, folder.filePath("built")}});
    ASSERT_EQ(catalog.blueprints.size(), 1);
    const Blueprint &deck = catalog.blueprints.first();
    EXPECT_EQ(deck.description, "Makes decks");
    EXPECT_EQ(deck.serve, "");
    ASSERT_EQ(deck.stages.size(), 2);
    EXPECT_EQ(deck.stages[0].name, "draft-one");
    EXPECT_EQ(deck.stages[0].produces, (QStringList{"index.html", "assets"}));
    EXPECT_EQ(deck.stages[0].checks.size(), 2);
    EXPECT_TRUE(deck.stages[1].needsApproval);
    EXPECT_TRUE(deck.makesApps());
    EXPECT_FALSE(deck.makesPrograms());
    EXPECT_EQ(catalog.problems,
        (QStringList{"The My Deck blueprint: its folder's name needs lowercase letters, numbers and single hyphens.",
            "deck in " + folder.filePath("built/deck") + " is hidden by the one in " + folder.filePath("mine/deck") + "."}));
}

TEST_F(BlueprintRecords, SayWhatIsWrongWithAStage)
{
    const QString start = "The odd blueprint: stage draft: ";
    EXPECT_EQ(problem("Draft."), start + "its file can't be read, or has no frontmatter.");
    EXPECT_EQ(problem("---\nproduces: ../x\n---\nDraft."), start + "“../x” must be a path inside the creation's folder.");
    EXPECT_EQ(problem("---\nchecks: run\n---\nDraft."), start + "it needs “produces”: the files it leaves.");
    EXPECT_EQ(problem("---\nproduces: x\nchecks: run\n---\nDraft."), start + "“run” needs a command.");
    write("odd/stages/2-draft.md", "---\nproduces: x\n---\nDraft.");
    EXPECT_EQ(problem("---\nproduces: x\n---\nDraft."), "The odd blueprint: two stages are called draft.");
}

TEST_F(BlueprintRecords, GuideACreationThroughItsStages)
{
    write("deck/starter/kit/base.css", "body {}");
    const Blueprint deck{.name = "deck", .folder = folder.filePath("deck"), .stages = {{.name = "draft"}, {.name = "Review"}}};
    const QString made = folder.filePath("made");
    EXPECT_EQ(Creations::start(deck, " Quarterly Report\n", made).handle, "quarterly-report");
    EXPECT_EQ(Creations::start(deck, "2024", made).handle, "deck");
    Creation report = Creations::start(deck, "Quarterly report", made);
    EXPECT_EQ(report.handle, "quarterly-report-2");
    EXPECT_TRUE(QFile::exists(report.folder + "/kit/base.css"));
    EXPECT_EQ(Creations::read(report.folder), report);

    EXPECT_EQ(report.status({}), "its blueprint (deck) is missing");
    report.finished["draft"] = report.created;
    EXPECT_EQ(report.status(deck), "stage 2 of 2, Review");
    report.finished["Review"] = report.created;
    report.opinions["Review"] = {"Fine"};
    EXPECT_EQ(report.status(deck), "finished");
    Creations::save(report);
    report = Creations::reopen("review", report, deck);
    EXPECT_EQ(report.finished.keys(), QStringList{"draft"});
    EXPECT_TRUE(report.opinions.isEmpty());
    EXPECT_EQ(Creations::read(report.folder), report);
    EXPECT_EQ(failure([&] { Creations::reopen("Outline", report, deck); }),
        "The deck blueprint has no stage called Outline. Its stages: draft, Review.");
}
