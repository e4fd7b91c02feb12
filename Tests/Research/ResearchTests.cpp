#include "Research/ResearchRoom.h"
#include "Screen.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/MainChat.h"
#include "Sessions/Sessions.h"

#include <filesystem>

class ResearchTest : public Sessions {
protected:
    ResearchTest()
    {
        within([&] { Agents::setChiefOfStaff(true, ada); });
    }

    Creation start(const QString &title)
    {
        return within([&] { return Creations::start(*Blueprints::named("deep-dive"), title, Creations::folder()); });
    }
    void finish(const Creation &run, const QStringList &stages)
    {
        Creations::change(run, [&](Creation &now) {
            for (const QString &stage : stages)
                now.finished[stage] = run.created;
        });
    }
    void log(const Creation &run, const QString &session) const
    {
        ActivityLog{place.folder + "/logs"}.add("tool", session,
            {{"tool", "Create"}, {"input", ""}, {"summary", "Started " + run.handle + ": stage 1 of 4, direction"}, {"succeeded", true}});
    }

    static bool refresh(ResearchDesk &desk)
    {
        bool wasRead = false;
        const auto note = QObject::connect(&desk, &ResearchDesk::wasRead, [&] { wasRead = true; });
        desk.refresh();
        const bool isThere = eventually([&] { return wasRead; });
        QObject::disconnect(note);
        return isThere;
    }
    static QStringList listed(ResearchDesk &desk)
    {
        QStringList lines;
        for (const ResearchItem &item : desk.items()->rows())
            lines.append(item.heading + '/' + item.title + '/' + item.detail);
        return lines;
    }
    static QStringList shown(ResearchDesk &desk)
    {
        QStringList lines;
        for (const ResearchStep &step : desk.steps()->rows())
            lines.append(QString(step.isDone() ? "+" : step.isCurrent() ? ">" : "-") + step.title + ": " + step.detail);
        return lines;
    }
};

TEST_F(ResearchTest, TellsHowFarARunIs)
{
    const Creation run = start("Type");
    finish(run, {"direction", "plan"});
    const QString plan = "creations/type/plan.json";
    write(plan,
        R"({"bundle":"Type","documents":[{"name":"Kerning.md","title":"Space between letters"},{"name":"print/ink"},{"name":"lead"}]})");
    write("knowledge/type/bundle.json", "{}");
    write("knowledge/type/kerning.md", "# Kerning");
    write("knowledge/type/other/lead.md", "# Lead"); // not where it was planned
    for (const char *folder : {"knowledge/type/other", "knowledge/type"}) // what has rested for a while isn't listed each time
        std::filesystem::last_write_time(
            (place.folder + '/' + folder).toStdString(), std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    ResearchDesk desk(place);
    ASSERT_TRUE(refresh(desk));
    desk.choose(run.folder);
    EXPECT_EQ(shown(desk),
        (QStringList{"+Direction agreed: The subject, what it's for, its questions and how deep to go", "+Plan agreed: 3 documents planned",
            ">Investigation: 1 of 3 documents written", "-Review agreed: What's solid, what's thin and what wasn't found",
            "-In the library: The knowledge bundle, for your agents to search and read"}));
    EXPECT_EQ(desk.steps()->rows()[2].parts[0], (ResearchPart{"Space between letters", true}));

    write("knowledge/type/print/ink.md", "# Ink");
    ASSERT_TRUE(refresh(desk));
    EXPECT_EQ(desk.steps()->rows()[2].detail, "2 of 3 documents written");
    finish(run, {"investigation", "review"});
    ASSERT_TRUE(refresh(desk));
    EXPECT_EQ(listed(desk)[1], "Finished/Type/Finished");
    EXPECT_EQ(desk.research()->bundle, "type");

    write(plan, "{");
    ASSERT_TRUE(refresh(desk));
    EXPECT_EQ(listed(desk)[1], "Under Way/Type/Step 5 of 5: adding it to the library");
    QDir(run.folder).removeRecursively();
    ASSERT_TRUE(refresh(desk));
    EXPECT_EQ(desk.chosen(), "");
    EXPECT_EQ(shown(desk)[0].left(1), "-");
}

// Its first turn may take an hour: the chat is saved only after that.
TEST_F(ResearchTest, GoesOnInTheChatInWhichItWasBegun)
{
    ResearchDesk desk(place);
    desk.wanted()->answer("Subject", "\n Kerning \nin print");
    write("notes.txt", "Read me");
    desk.wanted()->given()->add({workspace.filePath("notes.txt")});
    desk.begin();
    ASSERT_TRUE(eventually([&] { return desk.chat() != nullptr; }));
    EXPECT_EQ(listed(desk).mid(1), QStringList("Under Way/Kerning/Starting…"));
    EXPECT_EQ(shown(desk)[0].left(1), ">");
    EXPECT_TRUE(desk.wanted()->answers().isEmpty());
    const QPointer<Conversation> chat = desk.chat();
    ASSERT_TRUE(eventually([&] { return chat->live() && !chat->isBusy(); }));
    EXPECT_TRUE(chat->transcript().entries().first().text.contains("Subject:\nKerning \nin print\n"));
    EXPECT_TRUE(chat->transcript().entries().first().text.contains("/notes.txt"));

    const Creation run = start("Letters");
    log(run, chat->live()->id());
    int changes = 0;
    QObject::connect(&desk, &ResearchDesk::chatChanged, [&] { ++changes; });
    ASSERT_TRUE(refresh(desk));
    EXPECT_EQ(listed(desk).mid(1), QStringList("Under Way/Letters/Step 1 of 5: agreeing the direction"));
    EXPECT_EQ(desk.chosen(), run.folder);
    EXPECT_EQ(desk.chat(), chat);
    EXPECT_EQ(changes, 0); // what is being written there stays

    const QString session = chat->live()->id();
    chat->close();
    EXPECT_EQ(desk.chat(), nullptr);
    EXPECT_TRUE(eventually([&] { return !chat; }));
    ASSERT_TRUE(refresh(desk));
    ASSERT_TRUE(eventually([&] { return desk.chat() != nullptr; })); // it is saved
    EXPECT_FALSE(desk.isChatGone());
    desk.chat()->close();
    within([&] { SessionStore().remove(session); });
    ASSERT_TRUE(refresh(desk));
    EXPECT_TRUE(eventually([&] { return desk.isChatGone(); }));

    // One whose chat ends before it has a folder leaves nothing.
    desk.choose({});
    desk.wanted()->answer("Subject", "Ink");
    desk.begin();
    ASSERT_TRUE(eventually([&] { return desk.chat() != nullptr; }));
    EXPECT_EQ(listed(desk).size(), 3);
    desk.chat()->close();
    EXPECT_EQ(listed(desk).size(), 2);
}

TEST_F(ResearchTest, FindsTheMainChatInWhichARunWasMade)
{
    const Creation run = start("Kerning");
    log(run, MainChats::id);
    within([&] {
        MainChats::record(ada).add({{.kind = ChatRecord::Entry::Kind::Tool,
            .text = "Started kerning: stage 1 of 4, direction",
            .at = QDateTime::currentDateTimeUtc(),
            .tool = "Create",
            .succeeded = true}});
    });
    ResearchDesk desk(place);
    ASSERT_TRUE(refresh(desk));
    desk.choose(run.folder);
    ASSERT_TRUE(eventually([&] { return desk.chat() != nullptr; }));
    EXPECT_EQ(desk.chat()->place(), (InboxPlace{InboxPlace::Kind::AgentMain, "ada"}));

    // The user goes on with it in another window. What is asked there can be answered here, too.
    std::atomic<bool> isCalled = false, mayAsk = false;
    Tools::handOver({std::make_shared<PlayedTool>(
        "run_terminal_command", "Terminal",
        [](const QString &, const ToolContext &) { return ToolOutput{.text = "done", .summary = "Done"}; },
        [&](const QString &) {
            isCalled = true;
            while (!mayAsk)
                sleepFor(std::chrono::milliseconds(5));
            return PlayedTool::forCommand("make");
        })});
    const std::unique_ptr<Conversation> other = within([&] { return std::make_unique<Conversation>(AgentsMainChat{ada}); });
    other->send("run it");
    ASSERT_TRUE(eventually([&] { return isCalled.load(); }));
    const QPointer<Conversation> own = desk.chat();
    own->send("run it once more"); // it waits for its turn
    mayAsk = true;
    ASSERT_TRUE(eventually([&] { return desk.isAsking(); }));
    EXPECT_EQ(desk.chat(), other.get());
    other->answer(other->approvals()->pending().first().id, {});
    ASSERT_TRUE(eventually([&] { return own && !own->approvals()->pending().isEmpty(); }));
    EXPECT_EQ(desk.chat(), own);
    own->answer(own->approvals()->pending().first().id, {});
    ASSERT_TRUE(eventually([&] { return !own->isAtWork(); }));

    other->send("run it again");
    ASSERT_TRUE(eventually([&] { return desk.isAsking(); }));
    EXPECT_EQ(desk.chat(), other.get());
    other->close();
    EXPECT_EQ(desk.chat(), nullptr);
}

TEST_F(ResearchTest, KeepsWhatWasTypedWhileAnotherRunIsLookedAt)
{
    const Creation run = start("Kerning");
    finish(run, {"direction", "plan", "investigation", "review"});
    write("creations/kerning/plan.json", R"({"bundle":"kerning"})");
    write("knowledge/kerning/bundle.json", R"({"title":"All about kerning"})");
    {
        ResearchRoom room(place);
        Screen screen("Research/ResearchView", {{"room", QVariant::fromValue(&room)}}, {1240, 780});
        const auto comes = [&](const char *name) { return eventually([&] { return screen.named(name) != nullptr; }); };
        ASSERT_TRUE(comes("All about kerning"));
        screen.press("Research");
        ASSERT_TRUE(comes("Start Research"));
        EXPECT_FALSE(screen.named("Start Research")->isEnabled());
        screen.type("Tea");
        EXPECT_TRUE(screen.named("Start Research")->isEnabled());
        ASSERT_TRUE(comes("Kerning"));
        screen.press("Kerning");
        EXPECT_TRUE(comes("Its Chat Isn't Kept"));
        EXPECT_TRUE(comes("5 of 5"));
        screen.press("Open Bundle");
        ASSERT_TRUE(eventually([&] { return room.toolbox()->bundle() != nullptr; }));
        EXPECT_EQ(room.tab(), ResearchRoom::Knowledge);

        // What the agent of that chat changes meanwhile is there for who comes back.
        ASSERT_TRUE(comes("There's nothing in this bundle yet."));
        screen.press("Research");
        ASSERT_TRUE(eventually([&] { return !screen.named("There's nothing in this bundle yet."); }));
        write("knowledge/kerning/pairs.md", "---\ntitle: Pairs of letters\n---\nAV");
        screen.press("Knowledge");
        EXPECT_TRUE(comes("Pairs of letters"));
    }
    ResearchDesk next(place); // after the program has ended
    EXPECT_EQ(next.wanted()->answers()["Subject"], "Tea");
}
