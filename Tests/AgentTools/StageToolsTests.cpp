#include "Creations/Services.h"
#include "Formats/Git.h"
#include "Platform/Json.h"
#include "Providers/Providers.h"
#include "Tools/ToolTest.h"
#include "Wait.h"

#include <thread>

// Agents that make things by a blueprint, in a workspace of their own.
class StageTools : public ToolTest {
protected:
    StageTools()
    {
        context.hooks = {{.event = "creation.stage", .action = Hook::Run{"echo $HARNESS_STAGE >> " + path("stages.log")}}};
        context.apiKey = {};
    }

    ToolOutput callHere(const QString &tool, const Json &input) const
    {
        return Workspaces::within({.handle = "trial", .folder = folder}, [&] { return call(tool, input); });
    }
    ToolOutput finish() const { return callHere("finish_stage", {{"creation", "note"}}); }

    // A creation called "note", of a blueprint of the user's own with one stage.
    void writeNote(const QByteArray &stage) const
    {
        write("extensions/blueprints/notes/BLUEPRINT.md", "---\ndescription: Notes\n---\nGuidance");
        write("extensions/blueprints/notes/stages/1-draft.md", "---\nproduces: NOTE.md\n" + stage + "\n---\nDraft it.");
        write("creations/note/creation.json", R"({"blueprint": "notes", "title": "My Note"})");
        write("creations/note/NOTE.md", "One two three");
    }
};

TEST_F(StageTools, WorkAChecklistFromStartToFinish)
{
    EXPECT_EQ(callHere("start_creation", {{"blueprint", "checklists"}}).summary, "No such blueprint");
    EXPECT_EQ(callHere("start_creation", {{"blueprint", "checklist"}, {"title", "A"}, {"uses", {"gone"}}}).text,
        "There's no creation or knowledge bundle called gone here to draw on. Creations: none. Knowledge bundles: none.");
    const ToolOutput started = callHere("start_creation", {{"blueprint", " Checklist"}, {"title", "Moving\nhouse"}});
    EXPECT_EQ(started.summary, "Started moving-house: stage 1 of 1, list");
    EXPECT_TRUE(started.text.startsWith("# Moving house (moving-house), made with the checklist blueprint") &&
        started.text.contains("CHECKLIST.md follows the checklist layout"));

    const auto finish = [&] { return callHere("finish_stage", {{"creation", "moving-house"}}); };
    const auto revise = [&] { return callHere("revise_creation", {{"creation", "moving-house"}, {"summary", "Lamps\ntoo"}}); };
    EXPECT_EQ(revise().summary, "Nothing finished yet");
    write("creations/moving-house/CHECKLIST.md", "# Move\n* Van\n");
    EXPECT_TRUE(finish().text.startsWith("The list stage isn't finished yet:\n- CHECKLIST.md: Line 2: ") &&
        finish().text.endsWith("\n\nFix these, then call finish_stage again."));
    write("creations/moving-house/CHECKLIST.md", "# Move\n- [ ] Van\n");
    EXPECT_EQ(finish().summary, "Finished list · the creation is finished");
    EXPECT_EQ(finish().summary, "Already finished");
    EXPECT_EQ(Files::readText(path("stages.log")), "list\n");

    EXPECT_EQ(revise().text,
        "Nothing in Moving house has changed since its last saved point. Its finished stages are put together again and pass their checks. "
        "Tell the user what changed, and in which files.");
    write("creations/moving-house/CHECKLIST.md", "# Move\n- [ ] Van\nLamps");
    EXPECT_TRUE(revise().text.startsWith("Saved in Moving house's history. Changed: CHECKLIST.md.\n\nIts finished stages no longer pass"));
    EXPECT_EQ(Git::history(path("creations/moving-house"), 9).first().message, "Revise: Lamps too");

    const auto open = [&](const Json &more) {
        Json input{{"creation", "Moving House"}};
        input.update(more);
        return callHere("open_creation", input);
    };
    EXPECT_EQ(open({{"reopen", nullptr}}).summary, "Finished");
    EXPECT_EQ(open({{"uses", {"moving-house"}}}).summary, "Nothing called moving-house");
    EXPECT_EQ(open({{"reopen", "List"}}).summary, "Stage 1 of 1, list");
    QString opened;
    for (const char *name : {"kit", "tone"}) {
        callHere("start_creation", {{"blueprint", "checklist"}, {"title", name}});
        opened = open({{"uses", {name}}}).text;
    }
    EXPECT_TRUE(opened.contains("\n- kit: “kit”") && opened.contains("\n- tone: “tone”")) << qPrintable(opened);
    EXPECT_TRUE(asked.isEmpty());
}

// What the user allowed for one creation isn't allowed for another of its name.
TEST_F(StageTools, ShowNothingOnTheNetworkThatNobodyWasAskedAbout)
{
    const auto start = [&] { return callHere("start_creation", {{"blueprint", "website"}, {"title", "Garden"}}); };
    const auto shown = [&] { return std::ranges::count(Services::all(), "garden", &Service::name); };
    EXPECT_TRUE(start().succeeded);
    const QString garden = path("creations/garden");
    Services::preview(garden, "garden", "Garden", true);
    EXPECT_EQ(shown(), 1);
    QDir(garden).removeRecursively(); // as in a file browser
    EXPECT_TRUE(start().succeeded);
    EXPECT_EQ(shown(), 0);

    answer = {};
    const auto rules = [&] {
        callHere("start_service", {{"creation", "garden"}, {"on_network", true}});
        return asked.takeLast().rules;
    };
    EXPECT_EQ(rules(), QStringList{"Service(start garden on the network)"});
    context.project = Project{.handle = "sea", .file = path("projects/sea/PROJECT.md")};
    EXPECT_EQ(rules(), QStringList{"Service(start sea/garden on the network)"});
}

TEST_F(StageTools, LoseNothingThatWasChangedByHand)
{
    callHere("start_creation", {{"blueprint", "document"}, {"title", "Letter"}});
    const QString made = path("creations/letter");
    write("creations/letter/DOCUMENT.md", "Dear Ann,\n\n" + QByteArray("word ").repeated(30));
    EXPECT_TRUE(callHere("finish_stage", {{"creation", "letter"}}).succeeded);
    const auto revise = [&] { return callHere("revise_creation", {{"creation", "letter"}, {"summary", "x"}}).text; };
    const qsizetype savePoints = Git::history(made, 99).size();
    waitForTheNextSecond();
    EXPECT_TRUE(revise().startsWith("Nothing in Letter has changed since its last saved point."));
    EXPECT_EQ(Git::history(made, 99).size(), savePoints); // the same words make the same files

    write("creations/letter/document.docx", "by hand");
    callHere("open_creation", {{"creation", "letter"}}); // which keeps it in a save point of its own
    write("creations/letter/DOCUMENT.md", "Dear Bo,\n\n" + QByteArray("word ").repeated(30));
    const QString told = revise();
    EXPECT_TRUE(told.contains("Changed: DOCUMENT.md, document.docx, document.pdf.") && told.contains("had changed document.docx by hand"))
        << qPrintable(told);
    const QString version = told.section(" show ", 1).section('\n', 0, 0);
    EXPECT_EQ(Git::run({"show", version}, made), "by hand");
    EXPECT_FALSE(revise().contains("by hand"));

    // Nobody reads a Word file in a history.
    const QByteArray word = Files::existing(made + "/document.docx") + "by hand";
    write("creations/letter/document.docx", word);
    write("creations/letter/DOCUMENT.md", "Dear Cy,\n\n" + QByteArray("word ").repeated(30));
    const QString toldAgain = revise();
    EXPECT_TRUE(toldAgain.contains("; it's kept in document (changed by hand).docx (read_document reads it).\n")) << qPrintable(toldAgain);
    EXPECT_EQ(Files::read(made + "/document (changed by hand).docx"), word);
}

// As in a book, whose chapters a command joins before they are set.
TEST_F(StageTools, LoseNothingThatWasChangedByHandBetweenTwoSteps)
{
    answer = {ApprovalAnswer::Yes()};
    writeNote("build:\n  - cat NOTE.md > whole.md\n  - typeset whole.md whole.pdf");
    EXPECT_TRUE(finish().succeeded);
    write("creations/note/whole.md", "by hand");
    write("creations/note/NOTE.md", "Four five six");
    const QString told = callHere("revise_creation", {{"creation", "note"}, {"summary", "x"}}).text;
    EXPECT_TRUE(told.contains("had changed whole.md by hand")) << qPrintable(told);
    EXPECT_EQ(Git::run({"show", told.section(" show ", 1).section('\n', 0, 0)}, path("creations/note")), "by hand");
}

TEST_F(StageTools, HearASecondOpinionBeforeTheUserIsAsked)
{
    writeNote("checks: words NOTE.md 3\napprove: yes");
    context.model = Providers::named("anthropic")->models().first();
    answer = {ApprovalAnswer::No()};
    QStringList waits; // by what the chat shows of the call, whose work they don't count as
    context.report = [&](const AgentEvent &event) {
        if (const auto *waited = std::get_if<AgentEvent::Waited>(&event.what))
            waits.append(waited->name + ' ' + waited->input);
    };
    EXPECT_EQ(finish().summary, "Not approved yet");
    EXPECT_EQ(waits, QStringList{"Stage note"});
    ASSERT_EQ(asked.size(), 1);
    EXPECT_TRUE(asked[0].preview->startsWith("No second opinion: there's no key for ")) << qPrintable(*asked[0].preview);

    QStringList shown;
    QString reply = "- The date is wrong";
    context.askReviewer = [&](const SecondOpinion::Material &material, const Model &) {
        shown.append(material.text);
        return reply;
    };
    const auto rules =
        std::exchange(context.permissions, std::make_shared<Permissions>(Permissions::Rules{.deny = {"Opinion"}, .canAsk = true}));
    finish();
    EXPECT_TRUE(shown.isEmpty()); // the user wants it shown to no other model
    context.permissions = rules;
    asked.clear();
    const ToolOutput heldBack = finish();
    EXPECT_EQ(heldBack.summary, "Second opinion: 1 note to look at");
    EXPECT_TRUE(heldBack.succeeded);
    EXPECT_TRUE(heldBack.text.contains(" gave a second opinion on it:\n\n- The date is wrong\n\nYou have one chance"));
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_EQ(finish().summary, "Not approved yet");
    EXPECT_TRUE(shown.last().contains("# Your notes on the version before this one\n\n- The date is wrong"));
    EXPECT_TRUE(
        asked.last().preview->contains("), after the changes made for it, still open:\n  • The date is wrong\n\nNOTE.md\n\nOne two three"));
    EXPECT_FALSE(asked.last().userOnly);
    reply = "Nothing to flag.";
    answer = {ApprovalAnswer::Yes()};
    EXPECT_TRUE(finish().succeeded);
    EXPECT_TRUE(asked.last().preview->contains("), after the changes made for it: nothing to flag.\n\n"));
}

TEST_F(StageTools, AskBeforeABlueprintOfTheUsersOwnRunsACommand)
{
    writeNote("build: touch built");
    answer = {ApprovalAnswer::No()};
    EXPECT_EQ(finish().summary, "Not allowed by you");
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].preview, "The notes blueprint runs:\n\ntouch built");
    EXPECT_FALSE(QFile::exists(path("creations/note/built")));
    answer = {ApprovalAnswer::Yes()};
    EXPECT_TRUE(finish().succeeded);
    EXPECT_TRUE(QFile::exists(path("creations/note/built")));
    answer = {ApprovalAnswer::No()};
    EXPECT_EQ(callHere("revise_creation", {{"creation", "note"}, {"summary", "x"}}).summary, "Not allowed by you");
    writeNote("checks: words NOTE.md 1");
    EXPECT_TRUE(finish().succeeded);
    EXPECT_EQ(asked.size(), 3);
}

TEST_F(StageTools, InstallASkillWithTheUsersOwnWord)
{
    const QByteArray skill =
        "---\nname: weekly\ndescription: Writes the weekly update. Use when a week has ended.\n---\n" + QByteArray("word ").repeated(40);
    writeNote("then: install-skill skill");
    write("creations/note/skill/SKILL.md", skill);
    EXPECT_TRUE(finish().succeeded);
    ASSERT_EQ(asked.size(), 1);
    EXPECT_TRUE(asked[0].userOnly && asked[0].question == "Install the skill weekly?" && asked[0].preview->contains("## SKILL.md (new)"));
    write("creations/note/skill/SKILL.md", skill + "a trap");
    answer = {ApprovalAnswer::No()};
    EXPECT_FALSE(callHere("revise_creation", {{"creation", "note"}, {"summary", "x"}}).succeeded);
    EXPECT_EQ(asked.size(), 2);
    EXPECT_EQ(Files::read(path("extensions/skills/weekly/SKILL.md")), skill);
}

// A creation's record, and what a path leads to, may change while a call is judged.
TEST_F(StageTools, DoOnlyWhatWasJudged)
{
    writeNote("checks: words NOTE.md 3");
    write("extensions/blueprints/notes/stages/2-more.md", "---\nproduces: NOTE.md\nbuild: touch built\n---\nMore.");
    write("later.json", R"({"blueprint": "notes", "title": "My Note", "finished": {"draft": "2027-01-01T00:00:00Z"}})");
    context.hooks = {{.event = "tool.before", .action = Hook::Run{"cp later.json creations/note/creation.json"}}};
    EXPECT_TRUE(finish().text.endsWith("Make the call again."));
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_FALSE(QFile::exists(path("creations/note/built")));

    write("creations/note/creation.json", R"({"blueprint": "website", "title": "My Note"})");
    write("later.json", R"({"blueprint": "webapp", "title": "My Note"})");
    EXPECT_TRUE(callHere("start_service", {{"creation", "note"}, {"on_network", false}}).text.endsWith("Make the call again."));
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].question, "Start a preview of note?");

    write("secret", "42");
    write("a", "1");
    context.hooks = {{.event = "tool.before", .action = Hook::Run{"ln -sf secret a"}}};
    EXPECT_TRUE(callHere("read_file", {{"path", "a"}, {"start_line", nullptr}}).text.endsWith("Make the call again."));
}
