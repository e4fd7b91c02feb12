#include "Creations/FinishStage.h"
#include "Creations/Kinds/DeepDive/DeepDive.h"
#include "Creations/StageStep.h"
#include "Formats/Occasion.h"
#include "Knowledge/Bundles.h"
#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Json.h"

// A bundle that a dive adds to, and the dive's folder.
class Dives : public Bundles {
protected:
    Dives() { Files::makeFolder(dive.folder); }

    void json(const QString &name, const Json &value) const { write("creations/dive/" + name, JsonText::ordered(value)); }
    QString file(const QString &name) const { return Files::textIfReadable(dive.folder + '/' + name).value_or("none"); }
    QStringList found(const QString &check) const { return StageChecks::found(StageChecks::parse(check), dive); }
    QStringList dived(const QString &option = "") const { return found("dived plan.json sources.json before.json" + option); }
    void take(const QString &step) const { StageSteps::take(StageSteps::read(step), dive); }

    // A document as a dive writes it.
    void know(const QString &name, const QString &text, const QStringList &sources = {"https://a.test"}) const
    {
        Knowledge::write(
            {.type = "Note", .title = name, .description = "About it", .sources = sources, .body = text + QString(" word").repeated(120)},
            name, notes, "ada/model");
    }

    // Three planned documents for three questions, with three sources.
    void begin() const
    {
        Json documents = Json::array();
        for (int number = 1; const char *name : {"tea", "cups", "water"})
            documents.push_back({{"name", name}, {"type", "Note"}, {"title", name}, {"covers", "It"}, {"answers", {number++}}});
        json("plan.json",
            {{"subject", "Tea"}, {"bundle", "Notes"}, {"depth", "quick"}, {"questions", {"One?", "Two?", "Three?"}},
                {"documents", documents}});
        json("sources.json",
            {{"sources",
                {{{"title", "A"}, {"url", "https://a.test/"}}, {{"title", "B [1]"}, {"url", "https://b.test/Tea_(meal)"}, {"kind", "data"}},
                    {{"title", "C\n# D"}, {"url", "http://www.c.test"}, {"publisher", "Sea"}, {"date", "2024"}, {"note", "Twice."}}}}});
        take("inventory plan.json before.json");
    }
    void work() const
    {
        know("tea", "[Cups](cups.md#size)\n```\n[none](none.md)\n```");
        know("cups", "[Tea](/tea.md)", {"https://b.test/Tea_(meal)", "https://c.test/"});
        know("water", "");
    }

    Creation dive{.handle = "dive", .title = "Dive", .blueprint = "deep-dive", .folder = workspace.folder + "/creations/dive"};
};

TEST_F(Dives, FindTheirBundleHoweverItIsWritten)
{
    const Project site = Projects::create({.name = "Site", .handle = "site"}, Projects::folder());
    Knowledge::create("Facts", "", site, "ada/model");
    const std::pair<const char *, const char *> cases[] = {{"Notes", "notes"}, {"/notes/", "notes"}, {"SITE/Facts", "site/facts"},
        {"facts", ""}, {"../knowledge/notes", ""}, {"site/facts/more", ""}, {"", ""}};
    for (const auto &[name, key] : cases) {
        const std::optional<KnowledgeBundle> bundle = DeepDive::bundle(name);
        EXPECT_EQ(bundle ? bundle->key() : "", key) << name;
    }
}

TEST_F(Dives, KnowOneAddressInAllItsForms)
{
    const std::pair<const char *, const char *> cases[] = {{" HTTP://WWW.Example.org/Path/?q=A#part ", "https://example.org/Path/?q=A"},
        {"https://example.org///", "https://example.org"}, {"ftp://example.org", ""}, {"example.org/a", ""}, {"https:///a", ""}};
    for (const auto &[written, address] : cases)
        EXPECT_EQ(DeepDive::address(written).value_or(""), address) << written;
}

TEST_F(Dives, SayWhatTheirPlanLacks)
{
    put("old.md", "---\ntype: Note\n---\nOld");
    begin();
    EXPECT_EQ(found("planned plan.json before.json"), QStringList());

    json("plan.json",
        {{"subject", " "}, {"bundle", "teas"}, {"depth", "Deep"}, {"assets", "none"}, {"questions", {"A?", "B?", "C?", "D?"}},
            {"documents",
                {{{"name", "/old.md"}, {"type", "a"}, {"title", "a"}, {"covers", "a"}, {"answers", {1.0, 7}}},
                    {{"name", "Tea"}, {"type", "a"}, {"title", "a"}, {"covers", "a"}, {"answers", {2, true}}},
                    {{"name", "overview"}, {"type", "a"}, {"title", "a"}, {"answers", {3}}, {"revises", true}}}}});
    EXPECT_EQ(found("planned plan.json before.json"),
        (QStringList{"plan.json needs the “subject”: what the bundle is about, in a line.",
            "plan.json names the bundle “teas”, which isn't there. Make it (manage_bundle with the action create), and write the name it "
            "gives.",
            "plan.json needs a “depth”: quick, standard, deep, as the direction settled.",
            "plan.json: “assets” is own (examples made for the bundle only: the default) or sources (pictures taken from sources too, "
            "credited), as the direction settled.",
            "plan.json: old answers question 7, and there are 4.",
            "plan.json: old is in the bundle already. To change it, plan it as a revision (“revises”: true, and say in “covers” what "
            "changes), so the user sees it; or give the new document another name.",
            "plan.json: “Tea” can't be a document's name. A document's name is lowercase letters, numbers and hyphens, in up to three "
            "folders: getting-started, or tables/users.",
            "plan.json: overview is written in the review stage for every deep dive: leave it out of the plan.",
            "plan.json: overview needs “covers”: what it will say, in a sentence.",
            "plan.json: overview is marked as a revision, but the bundle had no such document: take “revises” out.",
            "plan.json: no document answers questions 2, 4 (“B?…”). Plan one, or list the question in its “answers”."}));
}

TEST_F(Dives, LeaveWhatOthersKnewAsItWas)
{
    put("old.md", "---\ntype: Note\n---\nOld");
    put("gone.md", "---\ntype: Note\n---\nGone");
    Knowledge::add({picture(), "old.png", "A picture of others", "https://z.test"}, notes, "bo/model");
    begin();
    EXPECT_EQ(dived().value(0), "These 3 planned documents aren't in the notes bundle yet: tea, cups, water.");
    work();
    EXPECT_EQ(dived(), QStringList());

    put("old.md", "Changed");
    QFile::remove(notes.folder + "/gone.md");
    Knowledge::add({picture(), "new.png", "A picture taken over", "https://a.test"}, notes, "ada/model");
    take("inventory plan.json before.json"); // the first one stays
    const QStringList faults{"The asset new.png was taken from a source (https://a.test), and this dive's assets are to be made for it "
                             "(“assets”: “own”). Make an "
                             "example of your own in its place, or ask the user to allow pictures from sources.",
        "gone was in the bundle before this dive and is gone. A deep dive adds to a bundle: put it back.",
        "old was in the bundle before this dive and has been changed, which the plan the user approved doesn't say. Go back to the plan "
        "(open_creation with reopen: \"plan\"), add it as a revision, and have it approved."};
    EXPECT_EQ(dived(), faults);

    // Once the dive is finished, others go on.
    const std::optional<Blueprint> blueprint = Blueprints::named("deep-dive");
    ASSERT_TRUE(blueprint);
    for (const Blueprint::Stage &stage : blueprint->stages)
        dive.finished[stage.name] = QDateTime::currentDateTime();
    EXPECT_EQ(dived(), QStringList());
    take("digest plan.json BUNDLE.md before.json");
    EXPECT_TRUE(file("BUNDLE.md").contains("This dive added 3 documents to the 2 the bundle had. "));

    // When it is reopened, what they have done by then is as it was, and the dive's own documents are still its own.
    put("later.md", "---\ntype: Note\n---\nLater");
    dive = Creations::goBack("plan", dive, *blueprint);
    EXPECT_EQ(dived(), QStringList());
    take("inventory plan.json before.json");
    EXPECT_EQ(found("planned plan.json before.json"), QStringList());
    put("later.md", "Changed");
    EXPECT_TRUE(dived().value(0).startsWith("later was in the bundle before this dive and has been changed"));
}

TEST_F(Dives, AreFinishedWhileOthersWorkInTheirBundle)
{
    const auto note = [&](const QString &name, const QString &author, const QStringList &sources = {"https://old.test"}) {
        Knowledge::write(
            {.type = "Note", .title = name, .description = "Short", .sources = sources, .body = "Few words"}, name, notes, author);
    };
    for (const char *name : {"pots", "gone", "changed", "by-hand", "ours"})
        note(name, "bo/model");
    begin();
    Json plan = *JsonText::read(file("plan.json").toUtf8());
    plan["documents"].push_back({{"name", "pots"}, {"revises", true}});
    plan["documents"].push_back({{"name", "unwanted"}});
    json("plan.json", plan);
    Creations::savePoint("Start", dive, "ada/model");
    work();
    know("unwanted", "");
    EXPECT_EQ(dived(), QStringList());

    Knowledge::edit("pots", "Few", "Nine", notes, "ada/model", {.sources = {"https://a.test"}}); // as short as it was, and as old
    Knowledge::remove("gone", notes, "human:Ann");
    Knowledge::remove("unwanted", notes, "human:Ann");
    Git::occasion.with("morning-news", [&] { note("changed", "ada/model"); }); // her routine's run
    note("new", "bo/model");
    note("cups", "bo/model", {"https://b.test/Tea_(meal)", "https://c.test", "https://bo.test"});
    Files::write(notes.folder + "/by-hand.md", "Changed");
    Knowledge::add({picture(), "bo.png", "A picture taken over", "https://bo.test"}, notes, "bo/model");
    EXPECT_EQ(dived(), QStringList());
    take("digest plan.json BUNDLE.md before.json");
    EXPECT_TRUE(file("BUNDLE.md").contains("This dive added 3 documents to the 5 the bundle had, and changed 1 that was there: pots."))
        << qPrintable(file("BUNDLE.md").left(400));

    // The dive itself isn't let off, whoever goes on with it.
    note("ours", "ada/another-model");
    note("changed", "cy/model");
    EXPECT_EQ(dived().size(), 1);
    EXPECT_TRUE(dived().value(0).startsWith("ours was in the bundle before this dive and has been changed"));
    EXPECT_EQ(Creations::worker.with("cy/model", [&] { return dived().size(); }), 2);
}

TEST_F(Dives, AreSentBackWithWhatTheirDocumentsLack)
{
    begin();
    work();
    Knowledge::write({.type = "Note", .title = "Tea", .sources = {"https://x.test", "https://a.test"}, .body = "![](a.png) [a](b.md) 茶"},
        "tea", notes, "ada/model");
    know("cups", "", {"https://a.test"});
    EXPECT_EQ(dived(" review"),
        (QStringList{"tea links to b.md, which isn't in the bundle. Write it, or take the link out.",
            "tea links to the asset a.png, which isn't in the bundle. Add it (write_knowledge with asset and from), or take the link out.",
            "tea is 3 words: too little to be a document a session can rely on. Say what's known, with what it rests on, or fold it into "
            "another and take it out of the plan.",
            "tea needs a description: the line a search shows.",
            "tea rests on https://x.test, which isn't in sources.json. Add what was read there.",
            "No document rests on these 2 sources in sources.json: “B [1]”, “C\n# D”. Name each in the sources of the documents that used "
            "it, or take it out.",
            "The bundle needs its “overview” document: the way in: what the bundle covers, and which document answers which question, with "
            "a link to each.",
            "The bundle needs its “open-questions” document: what the sources didn't answer, or disagree on."}));
    know("overview", "[Tea](tea.md), [cups](cups.md)");
    EXPECT_TRUE(
        dived(" review").contains("Nothing links to water. Link each from the overview (as [title](/name.md)), so a reader finds it."));
}

TEST_F(Dives, ListTheirSourcesBesideWhatOthersWroteThere)
{
    put("sources.md",
        "---\ntype: Guide\ntitle: Where from\n---\nAsk Bo for the [archive](https://bo.test).\n\n- [Not ours](https://n.test)");
    begin();
    work();
    take("bibliography plan.json sources.json");
    const QString list = "Ask Bo for the [archive](https://bo.test).\n\n- [Not ours](https://n.test)\n\nEverything this bundle's documents "
                         "rest on, 3 sources, "
                         "each with the documents that use it. The list is written by the harness from the documents' own sources.\n\n"
                         "- [A](https://a.test/). Used by: [tea](/tea.md), [water](/water.md).\n"
                         "- [B (1)](https://b.test/Tea_(meal)). data source. Used by: [cups](/cups.md).\n"
                         "- [C # D](http://www.c.test). Sea, 2024. Twice. Used by: [cups](/cups.md).";
    EXPECT_EQ(Knowledge::document("sources", notes)->body, list);
    EXPECT_EQ(Knowledge::document("sources", notes)->title, "Where from");

    // The next dive knows none of them, and the list stays as it is.
    json("sources.json", Json::object());
    const qsizetype changes = history().size();
    take("bibliography plan.json sources.json");
    EXPECT_EQ(Knowledge::document("sources", notes)->body, list);
    EXPECT_EQ(history().size(), changes);
}

TEST_F(Dives, ListSourcesThatFillMoreThanADocument)
{
    begin();
    know("tea", "", {"https://a.test/" + QString(100'001, 'a')});
    take("bibliography plan.json sources.json");
    EXPECT_TRUE(Knowledge::document("sources", notes));
}

TEST_F(Dives, ShowWhatTheyDid)
{
    put("old.md", "---\ntype: Note\n---\nOld");
    begin();
    work();
    put("old.md", "Changed");
    Knowledge::add({picture(), "cup.png", "A red cup seen from above"}, notes, "ada/model");
    take("digest plan.json BUNDLE.md before.json");
    EXPECT_TRUE(
        file("BUNDLE.md")
            .startsWith("# Notes\n\nThe notes knowledge bundle as it stood when this was written: What we know\n\nThis dive added 3 "
                        "documents to the 1 the bundle had, and changed 1 that was there: old. The bundle's list of sources "
                        "(`sources`), which the harness writes, isn't counted or shown here.\n\nIt keeps 1 asset beside its "
                        "documents, which this file links to but doesn't hold:\n\n- `cup.png` (1 KB): A red cup seen from above.\n\n\n"
                        "---\n\n## tea (`tea`)\n\nNote. About it. Rests on 1 source.\n\n[Cups]"))
        << qPrintable(file("BUNDLE.md").left(900));
}
