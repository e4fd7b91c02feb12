/*
 * Times opening a team chat and giving its agent a turn, each with 300 and with 20,000 lines said
 * before. LongChat prepares a workspace, a team and the chat's record, and both benchmarks open
 * the chat through it. A server on this computer plays the vendor, so the turn needs no network.
 * In both pairs the long chat may take 1.2 times as long as the short one.
 */
#include "LocalServer.h"
#include "Pairs.h"
#include "Platform/Preferences.h"
#include "Providers/Providers.h"
#include "Sessions/Live/LiveTeamChat.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

// A team of one agent, whose vendor answers at once, and a chat in which so much was said this month.
struct LongChat {
    explicit LongChat(qint64 lines)
    {
        // The members below are made before this body runs, so the server already has its address.
        // The preference is shared by the whole program, hence its removal in the destructor:
        // later benchmarks would otherwise ask a server that is gone.
        Preferences::shared().set("address.anthropic", vendor.origin());
        workspace.folder = folder.path();
        Workspaces::within(workspace, [&] {
            Agents::create({.name = "Ada", .handle = "ada", .brain = Providers::named("anthropic")->models().first()}, Agents::folder());
            const Team made = Teams::create({.name = "Menu", .handle = "menu"}, Teams::folder());
            Teams::addMember("ada", "", made);
            Teams::setLead("ada", made);
            // Read again by its handle, as "made" is the team from before it had a member and a
            // lead.
            team = *Teams::named("menu", Teams::folder());
        });
        kept.count = lines;
        const ChatRecord record = TeamChats::record(TeamChats::mainID, team);
        // 20,000 lines of 200 letters make 4 million letters.
        for (qint64 line = 0; line < lines; ++line)
            record.add({{.text = QString(200, 'x'), .at = QDateTime::currentDateTimeUtc()}});
        context.apiKey = [](const Model &) { return QString(); };
    }
    ~LongChat() { Preferences::shared().remove("address.anthropic"); }

    std::shared_ptr<TeamChat> open() const
    {
        return Workspaces::within(workspace, [&] { return TeamChats::begin(team, context, TeamChats::mainID); });
    }

    const LocalServer vendor{[](const auto &, auto &client) {
        // A whole answer in three events: the message starts, a block brings the text "Yes", the
        // message stops.
        client.stream("data: {\"type\":\"message_start\",\"message\":{}}\n\ndata: {\"type\":\"content_block_start\",\"index\":0,"
                      "\"content_block\":{\"type\":\"text\",\"text\":\"Yes\"}}\n\ndata: {\"type\":\"message_stop\"}\n\n");
    }};
    const QTemporaryDir folder;
    Workspace workspace;
    Team team;
    CallerContext context;
    TeamChats::Kept kept;
};

}

static void openATeamChat(benchmark::State &state)
{
    const LongChat chat(state.range(0));
    // Opens the chat anew in each iteration, so the cost of beginning it counts along with that of
    // its items.
    for (auto _ : state)
        benchmark::DoNotOptimize(LiveTeamChat::Opened(chat.open()).items);
}
BENCHMARK(openATeamChat)->Arg(300)->Arg(20'000)->Iterations(300)->Unit(benchmark::kMillisecond);
static const Pair opening("Opening a team chat of 20,000 lines, to one of 300", "openATeamChat/20000", "openATeamChat/300", 1.2);

// One that has heard nothing yet: the most that there is to tell it.
static void giveAnAgentItsTurn(benchmark::State &state)
{
    const LongChat chat(state.range(0));
    for (auto _ : state) {
        // The turn before has changed the chat, so the kept state with its count of lines is
        // written back and the seats are removed. Without this only the first iteration would meet
        // an agent that has heard nothing. Both steps are inside the loop and count in either
        // size.
        TeamChats::keep(chat.kept, TeamChats::folder(TeamChats::mainID, chat.team));
        QDir(TeamChats::folder(TeamChats::mainID, chat.team) + "/seats").removeRecursively();
        // The chat opened here lasts until the end of this statement, so it outlives the call to
        // send.
        chat.open()->send({"Hello"}, [](const TeamChatEvent &) {});
    }
}
BENCHMARK(giveAnAgentItsTurn)->Arg(300)->Arg(20'000)->Iterations(20)->Unit(benchmark::kMillisecond);
static const Pair turns(
    "An agent's turn in a team chat of 20,000 lines, to one of 300", "giveAnAgentItsTurn/20000", "giveAnAgentItsTurn/300", 1.2);
