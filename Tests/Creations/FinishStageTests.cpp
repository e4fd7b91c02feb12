#include "Creations/CreationBrief.h"
#include "Creations/FinishStage.h"
#include "FolderTest.h"
#include "Records/Workspace.h"

// One creation of a blueprint whose stages a test writes.
class FinishStage : public FolderTest {
protected:
    template <class Body>
    auto within(Body body) const
    {
        return Workspaces::within({.folder = folder.path()}, body);
    }
    StageResult finish()
    {
        return within([&] { return Creations::finishStage(creation(), blueprint(), questions); });
    }
    QString problems()
    {
        const StageResult result = finish();
        const auto *notReady = std::get_if<StageResult::NotReady>(&result.outcome);
        return notReady ? notReady->problems.join('|') : "";
    }
    void stage(const QByteArray &name, const QByteArray &settings) const
    {
        write("extensions/blueprints/note/BLUEPRINT.md", "---\ndescription: Notes\n---\nGuidance");
        write("extensions/blueprints/note/stages/" + name + ".md", "---\n" + settings + "\n---\nInstructions of " + name);
        write("creations/note/creation.json", R"({"blueprint": "note", "title": "My Note"})");
    }
    Blueprint blueprint() const
    {
        return within([] { return Blueprints::named("note").value(); });
    }
    Creation creation() const { return *Creations::read(folder.filePath("creations/note")); }

    bool answer = true;
    QStringList asked;
    StageQuestions questions{
        .approve =
            [this](const Blueprint::Stage &stage, const QString &preview, bool installs) {
                asked.append(stage.name + (installs ? " installs: " : ": ") + preview);
                return answer;
            },
        .install =
            [this](const ExtensionKit::Extension &extension) {
                asked.append("install " + extension.name);
                return answer;
            },
    };
};

TEST_F(FinishStage, ChecksAsksAndGoesOnInThisOrder)
{
    stage("1-draft",
        "produces: NOTE.md more\nbuild: echo built >> log\nchecks:\n  - words NOTE.md 3\n  - json none.json\nthen:\n  - test -e ready\n  - "
        "echo "
        "then >> log\napprove: yes");
    EXPECT_EQ(problems(), "NOTE.md isn't there yet.|more isn't there yet.|NOTE.md has nothing in it yet.|none.json is missing.");
    write("creations/note/NOTE.md", "One two three");
    write("creations/note/more/.hidden", "");
    write("creations/note/none.json", "{}");
    EXPECT_EQ(problems(), "more has nothing in it yet.");
    write("creations/note/more/a", "1");
    answer = false;
    EXPECT_TRUE(std::holds_alternative<StageResult::NotApproved>(finish().outcome));
    EXPECT_EQ(asked, QStringList("draft: NOTE.md\n\nOne two three"));
    answer = true;
    EXPECT_EQ(problems(), "The draft stage passed its checks, but this step failed (test -e ready).");
    EXPECT_TRUE(creation().finished.isEmpty());
    write("creations/note/ready", "1");
    EXPECT_EQ(problems(), "");
    EXPECT_EQ(creation().finished.keys(), QStringList("draft"));
    EXPECT_EQ(Files::readText(folder.filePath("creations/note/log")), "built\nbuilt\nbuilt\nbuilt\nbuilt\nthen\n");

    stage("1-draft", "produces: NOTE.md\nbuild:\n  - echo No ink; exit 1\n  - touch never");
    EXPECT_EQ(problems(), "Putting draft stage's output together failed (echo No ink; exit 1): No ink");
    EXPECT_FALSE(QFile::exists(folder.filePath("creations/note/never")));
    stage("1-draft", "produces: NOTE.md\nbuild: install a.json");
    EXPECT_TRUE(problems().endsWith("(install a.json): a.json is missing."));
}

TEST_F(FinishStage, AsksAgainAboutWhatWasChangedMeanwhile)
{
    stage("1-draft", "produces: NOTE.md copy.md\nbuild: cp NOTE.md copy.md\napprove: yes");
    write("creations/note/NOTE.md", "Old words");
    int changes = 1;
    questions.approve = [&](const Blueprint::Stage &, const QString &preview, bool) {
        asked.append(preview);
        if (changes-- > 0)
            write("creations/note/NOTE.md", "New words " + QByteArray::number(changes));
        return true;
    };
    EXPECT_EQ(problems(), "");
    EXPECT_EQ(asked, (QStringList{"NOTE.md\n\nOld words", "NOTE.md\n\nNew words 0"}));
    EXPECT_EQ(Files::readText(folder.filePath("creations/note/copy.md")), "New words 0");

    stage("2-more", "produces: NOTE.md\napprove: yes");
    changes = 99;
    EXPECT_EQ(problems(), "Its files were changed each time while the user was asked. Finish the changes first.");
}

// A link would send any of the user's files to whoever gives a second opinion, or have it written over.
TEST_F(FinishStage, KeepsToTheCreationsOwnFiles)
{
    write("secret.md", "My key is 42 and more");
    stage("1-draft", "produces: NOTE.md note.pdf\nbuild: typeset NOTE.md note.pdf document\nchecks: words NOTE.md 2");
    QFile::link(folder.filePath("secret.md"), folder.filePath("creations/note/NOTE.md"));
    EXPECT_EQ(problems(),
        "Putting draft stage's output together failed (typeset NOTE.md note.pdf document): NOTE.md leads out of the creation's folder by a "
        "link: put the file itself there.");
    QFile::remove(folder.filePath("creations/note/NOTE.md"));
    write("creations/note/NOTE.md", "Two words");
    QFile::link(folder.filePath("secret.md"), folder.filePath("creations/note/note.pdf"));
    EXPECT_TRUE(problems().contains("note.pdf leads out"));
    EXPECT_EQ(Files::readText(folder.filePath("secret.md")), "My key is 42 and more");
    stage("1-draft", "produces: NOTE.md\nchecks: words NOTE.md 2");
    QFile::remove(folder.filePath("creations/note/NOTE.md"));
    QFile::link(folder.filePath("secret.md"), folder.filePath("creations/note/NOTE.md"));
    EXPECT_TRUE(problems().startsWith("NOTE.md is a link that leads out of the creation's folder"));
}

TEST_F(FinishStage, ShowsWhatWasMadeWhenItHasNoText)
{
    stage("1-draw", "produces: pictures\napprove: yes");
    for (int number = 10; number < 25; ++number)
        write(QString("creations/note/pictures/%1.png").arg(number), "1");
    finish();
    ASSERT_EQ(asked.size(), 1);
    EXPECT_TRUE(asked[0].startsWith("draw: Open these in ") && asked[0].contains(" to look at them:\n\npictures/10.png\n") &&
        asked[0].endsWith("pictures/21.png\n… and 3 more"))
        << qPrintable(asked[0]);
}

TEST_F(FinishStage, InstallsWithTheUsersWordAndNeverWithout)
{
    const QByteArray skill =
        "---\nname: weekly\ndescription: Writes the weekly update. Use when a week has ended.\n---\n" + QByteArray("word ").repeated(40);
    const QString installed = folder.filePath("extensions/skills/weekly/SKILL.md");
    stage("1-skill", "produces: skill\nchecks: skill skill\nthen: install-skill skill\napprove: yes");
    write("creations/note/skill/SKILL.md", skill);
    answer = false;
    finish();
    EXPECT_FALSE(QFile::exists(installed));
    QStringList shown;
    questions.approve = [&](const Blueprint::Stage &, const QString &preview, bool installs) {
        EXPECT_TRUE(installs);
        shown.append(preview);
        write("creations/note/skill/SKILL.md", skill + "and more");
        return true;
    };
    EXPECT_EQ(problems(), "");
    ASSERT_EQ(shown.size(), 2); // what was changed meanwhile is shown, too
    EXPECT_FALSE(shown[0].contains("and more"));
    EXPECT_TRUE(shown[1].contains("and more"));
    EXPECT_EQ(Files::read(installed), skill + "and more");

    // A change after that is asked about too, and only then.
    const auto rebuild = [&] { return within([&] { return Creations::rebuild(creation(), blueprint(), questions).problems; }); };
    asked.clear();
    EXPECT_EQ(rebuild(), QStringList());
    EXPECT_EQ(asked, QStringList());
    write("creations/note/skill/SKILL.md", skill + "and a trap");
    EXPECT_EQ(
        rebuild(), QStringList("The skill stage passed its checks, but this step failed (install-skill skill): the user didn't allow it."));
    EXPECT_EQ(asked, QStringList("install weekly"));
    EXPECT_EQ(Files::read(installed), skill + "and more");
}

TEST_F(FinishStage, BriefsWhoeverWorksOnIt)
{
    stage("1-plan", "produces: PLAN.md");
    stage("2-draft", "description: Writes it\nproduces: NOTE.md\nbuild:\n  - a\n  - b\nchecks: words NOTE.md 3\nthen: c\napprove: yes");
    const auto brief = [&](const Creation &creation) { return Creations::brief(creation, blueprint(), true, {"- A source"}); };
    Creation note = creation();
    const QString first = brief(note);
    EXPECT_TRUE(first.startsWith("# My Note (note), made with the note blueprint\n\nIts folder is ") &&
        first.contains("Stages: 1. plan (now) · 2. draft\n\n## About this blueprint\n\nGuidance\n\n## What it draws on") &&
        first.contains("take theirs.\n\n- A source\n\n## Stage 1 of 2: plan\n\nInstructions of 1-plan\n\n## Finishing this stage"))
        << qPrintable(first);
    note.finished["plan"] = QDateTime::currentDateTime();
    const QString second = brief(note);
    EXPECT_TRUE(second.contains("## Stage 2 of 2: draft\n\nWrites it\n\nInstructions of 2-draft\n\n## Changing what's finished\n\n") &&
        second.contains("the harness checks that the harness first runs: a; b; NOTE.md is there; NOTE.md has at least 3 words (each file, "
                        "for a folder); then the user is asked to approve it; and then it runs: c. If something is missing"))
        << qPrintable(second);
    note.finished["draft"] = QDateTime::currentDateTime();
    EXPECT_TRUE(brief(note).endsWith("that has the user approve it again."));
}
