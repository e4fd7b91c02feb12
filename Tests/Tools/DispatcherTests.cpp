#include "PlayedTool.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Task.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

class Dispatcher : public testing::Test {
protected:
    Dispatcher()
    {
        context.permissions = std::make_shared<Permissions>(Permissions::Rules{.allow = {"Terminal(make *)", "Program(run *)"},
            .deny = {"Terminal(curl *)"},
            .canAsk = true,
            .savesTo = folder + "/permissions.json",
            .fence = WorkspaceFence{.root = folder, .own = folder}});
        context.folder = folder + "/files";
        context.ask = [this](const ApprovalRequest &request) {
            asked.append(request);
            return answer;
        };
        context.report = [this](const AgentEvent &event) { events.append(event); };
        const auto request = [](const QString &tool, PermissionRequest::Matching matching) {
            return [=](const QString &input) {
                return PermissionRequest{
                    .tool = tool, .subject = input, .actions = {{{input}}}, .question = "Do it?", .matching = matching};
            };
        };
        const PlayedTool::Run run = [this](const QString &input, const ToolContext &) {
            {
                const std::lock_guard lock(mutex);
                ran.append(input);
            }
            if (input == "fail")
                throw Failure("It broke.");
            return output;
        };
        Tools::handOver({std::make_shared<PlayedTool>("terminal", "Terminal", run, PlayedTool::forCommand),
            std::make_shared<PlayedTool>("read", "Read", run, request("Read", PermissionRequest::Matching::Path)),
            std::make_shared<PlayedTool>("fetch", "WebFetch", run, request("WebFetch", PermissionRequest::Matching::Domain)),
            std::make_shared<PlayedTool>("program", "Program", run, request("Program", PermissionRequest::Matching::Name)),
            std::make_shared<PlayedTool>("free", "Free", run)});
    }
    ~Dispatcher() override { Tools::handOver({}); }

    QString call(const QString &tool, const QString &input) { return Tools::run({"", tool, input}, context).text; }

private:
    const QTemporaryDir place_;

protected:
    const QString folder = Files::resolved(place_.path());
    ToolContext context;
    ToolOutput output{.text = "done"};
    ApprovalAnswer answer;
    QList<ApprovalRequest> asked;
    QList<AgentEvent> events;
    std::mutex mutex; // guards what follows
    QStringList ran;
};

TEST_F(Dispatcher, RunsOnlyWhatIsAllowed)
{
    context.allowedTools = {"terminal", "read", "free"};
    context.confinedTo = folder + "/files";
    const std::tuple<QString, QString, QString> cases[] = {
        {"Free", "", "Error: there is no tool named Free here."},
        {"fetch", "a.com", "Error: there is no tool named fetch here."},
        {"free", "a", "done"},
        {"free", "fail", "Error: It broke."},
        {"terminal", "make all", "done"},
        {"terminal", "cat ../files/a", "done"},
        {"terminal", "make; curl a.com", "Not allowed, so it didn't run. A rule doesn't allow this: Terminal(curl *)."},
        {"terminal", "rm /a", "The user didn't allow this, so it didn't run."},
        {"read", folder + "/files2", "Only files in " + folder + "/files can be read here."},
        {"read", folder + "/files/../a", "Only files in " + folder + "/files can be read here."},
    };
    for (const auto &[tool, input, text] : cases)
        EXPECT_EQ(call(tool, input), text) << qPrintable(input);
    EXPECT_EQ(ran, (QStringList{"a", "fail", "make all", "cat ../files/a"}));
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].rules, QStringList{"Terminal(rm *)"});
}

TEST_F(Dispatcher, KeepsWhatIsAlwaysAllowed)
{
    answer = {ApprovalAnswer::Always{{"Terminal(git *)"}}};
    EXPECT_EQ(call("terminal", "git log"), "done");
    EXPECT_EQ(call("terminal", "git log"), "done");
    EXPECT_EQ(asked.size(), 1);
    Files::write(folder + "/permissions.json", "{");
    answer = {ApprovalAnswer::Always{{"Terminal(svn *)"}}};
    EXPECT_EQ(call("terminal", "svn log"), "done");
    EXPECT_TRUE(
        std::ranges::any_of(events, [](const AgentEvent &event) { return std::holds_alternative<AgentEvent::Notice>(event.what); }));
}

TEST_F(Dispatcher, AsksOnceWhenTheFirstAnswerSettlesTheRest)
{
    std::promise<void> allWait;
    context.ask = [&](const ApprovalRequest &request) {
        asked.append(request);
        allWait.get_future().wait();
        return ApprovalAnswer{ApprovalAnswer::Always{request.rules}};
    };
    std::vector<Task<QString>> calls;
    for (int number = 0; number < 5; ++number)
        calls.emplace_back([this, number] { return call("read", "/elsewhere/" + QString::number(number)); });
    sleepFor(std::chrono::milliseconds(50)); // all have come to the question
    allWait.set_value();
    for (Task<QString> &each : calls)
        EXPECT_EQ(each.get(), "done");
    EXPECT_EQ(asked.size(), 1);
}

// What turns the order of letters would show another command than the one that runs.
TEST_F(Dispatcher, ShowsWhatIsAskedInItsOwnOrder)
{
    call("terminal", "uname \u202Etxt.a tac");
    call("read", "/\u2067a/b");
    ASSERT_EQ(asked.size(), 2);
    EXPECT_EQ(asked[0].subject, "uname [U+202E]txt.a tac");
    EXPECT_EQ(asked[1].subject, "/[U+2067]a/b");
    EXPECT_EQ(asked[1].rules, QStringList());
}

// The box in which a command is read has room for some lines.
TEST_F(Dispatcher, ShowsWhatStandsBehindEmptyLines)
{
    call("terminal", "ls\n" + QString(" \n\u2028").repeated(20) + "\nuname\n\nls");
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].subject, "ls\n[41 empty lines]\nuname\n\nls");
}

TEST_F(Dispatcher, TellsWhatOnlyTheUserMayAllow)
{
    context.permissions = std::make_shared<Permissions>(Permissions::Rules{.userOnly = {"Terminal(shutdown *)"}, .canAsk = true});
    call("terminal", "shutdown now");
    call("terminal", "touch a");
    ASSERT_EQ(asked.size(), 2);
    EXPECT_TRUE(asked[0].userOnly);
    EXPECT_FALSE(asked[1].userOnly);
}

TEST_F(Dispatcher, TakesCareAfterOutsideContent)
{
    output.outsideContent = true;
    output.succeeded = false;
    call("free", "a");
    EXPECT_TRUE(context.outsideContent->outside());
    output = {.text = "done"};

    answer = {ApprovalAnswer::Always{{"Terminal(make *)"}}};
    call("terminal", "ls"); // at home
    EXPECT_EQ(asked.size(), 0);
    call("terminal", "make all"); // which a rule allows
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(asked[0].question, "Run this command? (This session has read outside content.)");
    EXPECT_TRUE(asked[0].forSession);
    call("terminal", "make all");
    EXPECT_EQ(asked.size(), 1);
    EXPECT_FALSE(Files::read(folder + "/permissions.json"));
    call("program", "run shop"); // which was written here, perhaps as a stranger wants it
    EXPECT_EQ(asked.size(), 2);

    output.privateContent = true;
    call("free", "a");
    call("fetch", "a.com");
    EXPECT_EQ(asked.last().why, "This chat has read your private content, and a web address could carry it out.");
    EXPECT_EQ(asked.last().rules, QStringList("WebFetch(domain:a.com)")); // for this chat
    context.threadDepth = 1;
    call("fetch", "b.com");
    EXPECT_EQ(asked.last().why, "This thread has read your private content, and a web address could carry it out.");
}

// A page could lead a drone to another one, whose address carries out what stands in the user's files.
TEST_F(Dispatcher, LetsADroneOpenNoFurtherPageOnceItHasReadAPageAndAFile)
{
    context.confinedTo = folder + "/files";
    context.extraAllow = {"Read", "WebFetch"};
    call("read", folder + "/files/customers.csv");
    output.outsideContent = true;
    EXPECT_EQ(call("fetch", "a.com"), "done");
    EXPECT_TRUE(asked.isEmpty());
    EXPECT_EQ(call("fetch", "b.com"), "The user didn't allow this, so it didn't run.");
    EXPECT_FALSE(context.outsideContent->privately()); // of the one that sent it
}

TEST_F(Dispatcher, LetsHooksStopACall)
{
    context.hooks = {
        {.event = "tool.before", .agent = {}, .tool = "Terminal(make *)", .action = Hook::Run{"echo \"$HARNESS_INPUT\"; exit 2"}}};
    Files::makeFolder(context.folder);
    EXPECT_EQ(call("terminal", "make all"), "A hook stopped this call: make all");
    EXPECT_EQ(call("terminal", "ls"), "done");
}

TEST_F(Dispatcher, StartsNothingOnceStopped)
{
    std::optional<Task<QStringList>> task;
    context.ask = [&](const ApprovalRequest &) {
        task->cancel();
        return ApprovalAnswer{ApprovalAnswer::Yes()};
    };
    std::mutex mutex;
    std::unique_lock lock(mutex);
    task.emplace([&] {
        const std::lock_guard started(mutex);
        return QStringList{call("terminal", "svn log"), call("free", "a")};
    });
    lock.unlock();
    EXPECT_EQ(task->get(), (QStringList{"Stopped", "Stopped"}));
    EXPECT_EQ(ran, QStringList());
}
