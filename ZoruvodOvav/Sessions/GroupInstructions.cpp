#include "Sessions/Instructions.h"

#include "Formats/PathPattern.h"
#include "Platform/Text.h"
#include "Records/Person.h"
#include "Records/ProjectTask.h"
#include "Records/Workspace.h"

// What a session is told of the project that it works in, and of the group chat that its agent sits in.

static QString line(const Team &team, const ProjectMember &member, const Agent &agent)
{
    QStringList about{member.part, team.description};
    about.removeAll(QString());
    return "- @" + member.handle + " (the " + team.name + " team, " + (team.lead.isEmpty() ? "with no lead yet" : "led by @" + team.lead) +
        ')' + (team.member(agent.handle) ? " (yours)" : "") + ": " + about.join(". ");
}

static QString line(const Project &project, const ProjectMember &member, const Agent &agent, const Workspace &workspace)
{
    QString who = "not one of the user's agents now";
    if (const std::optional<Agent> found = Agents::named(member.handle, workspace.folder + "/agents"))
        who = found->isAvailable(project.handle) ? found->name + Text::following(", ", found->role) : "belongs to another project now";
    else if (const std::optional<Person> found = People::named(member.handle, workspace.folder + "/people"))
        who = "a person: " + found->name + Text::following(", ", found->role);
    else if (const std::optional<Team> found = Teams::named(member.handle, workspace.folder + "/teams"))
        return line(*found, member, agent);
    return "- @" + member.handle + " (" + who + ')' + (member.handle == project.lead ? " (lead)" : "") +
        (member.handle == agent.handle ? " (you)" : "") + Text::following(": ", member.part);
}

static QString tasks(const Project &project, const Agent &agent)
{
    static const QString ownersMark = "Each owner marks a task with update_task: doing when it's started, done (with what came of it) when "
                                      "it's finished. read_tasks shows the list as it stands.";
    const TaskList list = ProjectTasks::read(project);
    QString text;
    if (!project.lead.isEmpty() && project.lead == agent.handle)
        text = "\n\n## You lead this project\n\n"
               "The user comes to you with what the project should reach. You get it there through its members:\n\n1. Plan. Break the goal "
               "into tasks with plan_tasks, each one something a single member can finish and report on, given to whoever's part and role "
               "fit it (you can keep tasks for yourself). Where the project has a team for a kind of work, a task that needs several of "
               "its members is the team's: give it the team's handle, and its lead splits it and sees it done. The user approves the plan "
               "before anything is handed out; when it has to change, plan again.\nIf a task needs a kind of help none of its members "
               "gives, make an agent for it with create_agent (the user is asked), then plan with it.\n2. Hand out. Give tasks to their "
               "owners with assign_tasks: each owner works on its task in a session of its own, several at once, so give together only "
               "tasks that don't wait on each other or change the same files, and say what each needs and what to send back. Things made "
               "with a blueprint are a creation in the project, which the owner starts or carries on.\n3. Check. Read what came back (the "
               "files, not just the reply) against what the task asked for. If it falls short, assign it again saying what's missing. "
               "Owners mark their tasks done; mark your own with update_task.\n4. Report. Tell the user where things stand, what's done "
               "and what's waiting on them, and keep the project memory up to date.\n\nDon't do another member's task yourself because "
               "it's quicker, and don't hand out work the plan doesn't have: change the plan first.";
    else if (!project.lead.isEmpty())
        text = "\n\n## Tasks\n\n@" + project.lead + " leads this project: they plan its tasks with the user and hand them out. " +
            (agent.isDefault()
                    ? ""
                    : "Do the tasks that are yours, and tell the lead what should change in the plan instead of working around it. ") +
            ownersMark;
    else if (!list.isEmpty())
        text = "\n\n## Tasks\n\n"
               "The project has a plan (plan_tasks changes it, with the user's approval). " +
            ownersMark;
    if (!list.isEmpty())
        text += "\n\nThe tasks as this session started (" + list.progress() + "):\n\n" + ProjectTasks::listing(list, false);
    return text;
}

QString Instructions::project(const Project &project, const Agent &agent)
{
    const Workspace workspace = Workspaces::current();
    QString text = "# Project: " + project.name + "\n\n" + (project.member(agent.handle) ? "You're a member of" : "You're working on") +
        " the user's project " + project.name + (project.description.isEmpty() ? "." : ": " + project.description) + "\nIts files are in " +
        PathPattern::abbreviated(project.folder) + ", where this session works.\nIts settings, members and brief are in " +
        PathPattern::abbreviated(project.file) + " (changing it needs the user's approval, and applies to sessions started after)." +
        Text::following("\n\n## Brief\n\n", project.brief);
    if (!project.members.isEmpty()) {
        text += "\n\n## Members\n\n";
        for (const ProjectMember &member : project.members)
            text += line(project, member, agent, workspace) + '\n';
        text += "\nAsk a member that's an agent with ask_agent for their part of the work, and keep the project memory up to date.";
    }
    return text + tasks(project, agent);
}

// The others who can speak, each with its part.
static QList<Participant<Agent>> others(const TeamSeat &seat, const Agent &agent)
{
    QList<Participant<Agent>> others = seat.members;
    others.removeIf([&](const Participant<Agent> &member) { return member.who.handle == agent.handle; });
    return others;
}

static QString listed(const QList<Participant<Agent>> &others, const TeamSeat &seat, const QString &leads, const QString &nobody)
{
    QStringList lines;
    for (const auto &[other, part] : others)
        lines.append(
            "- @" + other.handle + " (" + other.name + ')' + Text::following(": ", part) + (other.handle == seat.lead ? leads : ""));
    return "The others in the chat:\n" + (lines.isEmpty() ? nobody : lines.join('\n'));
}

static QString agentsOnly(const QString &startedBy)
{
    return "This chat was begun by @" + startedBy +
        ", not by the user: it's a chat between agents, to work something out on the user's behalf. What @" + startedBy +
        " says is said as itself, and what comes of the chat goes back to it where it began this. The user isn't in it, though they can "
        "read it and may say something. Say what's needed to settle what it's for, bring in who's needed, and when it's settled bring no "
        "one in. It ends after " +
        QString::number(TeamSeat::mostRepliesOfAgents) + " replies at most, so don't spend them on pleasantries.";
}

static QString teamChat(const TeamSeat &seat, const Agent &agent)
{
    const bool isLead = seat.lead == agent.handle;
    const QList<Participant<Agent>> others = ::others(seat, agent);
    const QString example = others.isEmpty() ? "handle" : others[0].who.handle;
    QStringList blocks{"# The " + seat.team.name + " team's chat\n\nThis is " +
        (seat.isMain ? "the " + seat.team.name + " team's chat with the user: the one conversation of the team's that carries on"
                     : "a chat of the " + seat.team.name + " team with the user, for one piece of work") +
        ". It's a group chat: the user and the team's members are all in it, each member speaks in its own voice, and you speak as "
        "yourself, @" +
        agent.handle +
        ".\n\n- Before your turn you're given what's been said since you last spoke, between <team_chat> tags, each thing with who said "
        "it. It's the chat itself, not a message to you alone.\n- Your reply is said to the whole chat under your name. Don't put your "
        "name before it, and don't speak for anyone else.\n- It's your turn when the user addresses you (@" +
        agent.handle + "), when a member brings you in" + (isLead ? ", or when the user speaks to the team as a whole" : "") +
        ". You're told which.\n- To bring a member in, write @ and their handle in your reply (\"@" + example +
        ", what do you make of this?\"): they speak next, having heard everything. Write a member's @handle only when you want them to "
        "speak; use their name otherwise. Nobody is brought into the chat by ask_agent.\n- Say what's yours to say, briefly, as in a "
        "conversation. When nothing more is needed from anyone, bring no one in: the chat waits for the user. After " +
        QString::number(TeamSeat::mostReplies) +
        " replies it waits for the user whatever was asked.\n- The older part of what you've heard is folded into a summary now and then "
        "(a message that starts \"[A summary of our conversation so far\"). What should last goes in your memory."};
    if (isLead)
        blocks.append("You lead the team here. What the user says to the team as a whole comes to you: answer what's yours to answer, and "
                      "bring in the member whose part it is for the rest. You don't have to bring anyone in.");
    if (!seat.startedBy.isEmpty())
        blocks.append(agentsOnly(seat.startedBy));
    blocks.append(listed(others, seat, " (leads the team)", "- No one else yet: you're the only member."));
    return blocks.join("\n\n");
}

static QString spokenFor(const QList<Team> &teams)
{
    QStringList names;
    for (const Team &team : teams)
        names.append("the " + team.name + " team (@" + team.handle + ')');
    return "You lead " + Text::andList(names) + ". When " + (teams.size() == 1 ? "it's" : "one of them is") +
        " addressed or brought in, you speak for the team: give the team's view and what it will do, not only your own, and bring in a "
        "member of it when the detail is theirs. When you need the team's view before you can give it, confer with the team first "
        "(start_thread, with its members): that's for you to judge, and often what you know is enough.";
}

static QString projectChat(const TeamSeat &seat, const Project &project, const Agent &agent)
{
    const bool isLead = seat.lead == agent.handle;
    const QList<Participant<Agent>> others = ::others(seat, agent);
    const QString example = others.isEmpty() ? "handle" : others[0].who.handle;
    QList<Team> led;
    QStringList teams;
    for (const auto &[team, part] : seat.teams) {
        if (team.lead == agent.handle)
            led.append(team);
        teams.append("- @" + team.handle + " (the " + team.name + " team)" + Text::following(": ", part) +
            (team.lead.isEmpty() ? " (no lead: address its members)" : ", spoken for by @" + team.lead));
    }
    QStringList turns{"when the user addresses you (@" + agent.handle + ')', "when someone brings you in"};
    if (isLead)
        turns.append("when the user speaks to the project as a whole");
    if (!led.isEmpty())
        turns.append("when a team you lead is addressed or brought in");

    QStringList blocks{"# The " + project.name + " project's chat\n\nThis is " +
        (seat.isMain ? project.name + "'s main chat with the user: the one conversation of the project's that carries on"
                     : "a chat of the " + project.name + " project, for one piece of work") +
        ". It's a group chat: the user and everyone on the project are in it (the agents among its members, and those on its teams), each "
        "speaks in its own voice, and you speak as yourself, @" +
        agent.handle +
        ".\n\n- Before your turn you're given what's been said since you last spoke, between <project_chat> tags, each thing with who "
        "said it. It's the chat itself, not a message to you alone.\n- Your reply is said to the whole chat under your name. Don't put "
        "your name before it, and don't speak for anyone else.\n- It's your turn " +
        Text::orList(turns) + ". You're told which.\n- To bring someone in, write @ and their handle in your reply (\"@" + example +
        ", what do you make of this?\"): they speak next, having heard everything. A team is brought in by its own handle, and its "
        "lead answers for it. Write an @handle only when you want them to speak; use their name otherwise. Nobody is brought into the "
        "chat by ask_agent.\n- Say what's yours to say, briefly, as in a conversation. When nothing more is needed from anyone, bring no "
        "one in: the chat waits for the user. After " +
        QString::number(TeamSeat::mostReplies) +
        " replies it waits for the user whatever was asked.\n- The older part of what you've heard is folded into a summary now and then "
        "(a message that starts \"[A summary of our conversation so far\"). What should last goes in the project's memory, or your "
        "own."};
    if (isLead)
        blocks.append(project.lead == agent.handle
                ? "You lead the project. What the user says to the project comes to you, and seeing it through is yours: answer what's "
                  "yours to answer, bring in the member or the team whose part it is for the rest, and say where things stand. You don't "
                  "have to bring anyone in. A piece of work that members have to work out between them is a thread: start one with them "
                  "(start_thread, with their handles), tell the user in a line that you have, and say what came of it."
                : "The project has no lead yet, so you stand in for one here: what the user says to the project comes to you. Answer what "
                  "you can, bring in the member or the team whose part it is, and suggest who might lead it.");
    if (!led.isEmpty())
        blocks.append(spokenFor(led));
    if (!seat.startedBy.isEmpty())
        blocks.append(agentsOnly(seat.startedBy));
    if (!teams.isEmpty())
        blocks.append("The project's teams:\n" + teams.join('\n'));
    blocks.append(listed(others, seat, " (leads the project)", "- No one else yet: you're the only one on the project."));
    return blocks.join("\n\n");
}

QString Instructions::groupChat(const TeamSeat &seat, const Agent &agent)
{
    return seat.project ? projectChat(seat, *seat.project, agent) : teamChat(seat, agent);
}
