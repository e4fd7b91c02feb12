/*
 * Builds the pages about handing work to agents: whom to turn to, what is being worked on and what
 * has been answered. Each takes records that were read before and returns plain items. The last
 * two divide the chats between them, as `done` skips those whose IDs it is given as being at work.
 */
#include "Manager/Pages/ManagerPages.h"
#include "Manager/Pages/PageParts.h"

using namespace PageParts;

static ManagerItem item(const Agent &agent)
{
    return {.id = "agent/" + agent.handle, .symbol = "person.badge.gearshape.fill", .title = agent.name, .detail = agent.role};
}

// Teams without a lead are left out, and so are agents that belong to projects, unless they are a
// Chief of Staff. Nobody is in both lists of agents.
ManagerPage ManagerPages::recipients(const QList<Agent> &agents, const QList<Team> &teams)
{
    ManagerList chiefs{.title = "Chief of Staff"}, led{.title = "Teams"}, others{.title = "Agents"};
    for (const Agent &agent : agents)
        if (agent.isChiefOfStaff)
            chiefs.items.append(::item(agent));
    for (const Team &team : byName(teams))
        if (!team.lead.isEmpty())
            led.items.append(
                {.id = "team/" + team.handle, .symbol = "person.3.fill", .title = team.name, .detail = "Led by @" + team.lead});
    for (const Agent &agent : byName(agents))
        if (!agent.isChiefOfStaff && agent.isIndependent())
            others.items.append(::item(agent));
    return {.lists = {chiefs, led, others}};
}

ManagerPage ManagerPages::inProgress(const QList<ChatAtWork> &chats)
{
    ManagerList list{.title = "In Progress", .nothing = "The chats an agent is working in now, or waiting on you in, are listed here."};
    for (const ChatAtWork &chat : chats)
        list.items.append({.id = chat.id,
            .symbol = chat.isWaiting ? "hand.raised.fill" : "hourglass",
            .title = chat.name,
            .detail = "With " + chat.partner,
            .trailing = chat.isWaiting ? "Waiting for your answer" : "Working"});
    return {.chips = {chip(QString::number(chats.size()) + " in progress", "hourglass")}, .lists = {list}};
}

ManagerPage ManagerPages::done(const QList<ActiveChat> &chats, const QSet<QString> &atWork, qsizetype limit, const QDateTime &now)
{
    ManagerList list{.title = "Finished", .nothing = "The chats of the past week that have been answered are listed here."};
    qsizetype count = 0;
    // The count goes on past the limit: with a limit of 20 and 25 finished chats, 20 rows are
    // listed and the chip says 25. A chat at work isn't counted, as the first condition ends the
    // test.
    for (const ActiveChat &chat : chats)
        if (!atWork.contains(chat.id) && ++count <= limit)
            list.items.append(PageParts::item(chat, now));
    return {.chips = {chip(QString::number(count) + " answered this week", "checkmark.circle")}, .lists = {list}};
}
