#include "WorkTools/StartThreadTool.h"

#include "Platform/Text.h"
#include "Records/ProjectMembership.h"
#include "Sessions/Groups/ProjectChats.h"
#include "Sessions/Groups/TeamChat.h"
#include "WorkTools/ThreadLink.h"

#include <QRegularExpression>

static constexpr int deepest = 1; // a thread may begin one more, which may not

const ToolDefinition &StartThreadTool::definition() const
{
    static const ToolDefinition definition{.name = "start_thread",
        .description =
            "Start a thread: one piece of work with a history of its own, apart from this chat. Use it for real work (several steps, files "
            "to make, or other agents needed), not for a quick answer, a status or a decision: those you give here. Start it on your own, "
            "without asking first, and tell the user in one line that you have. The result is what came of it: say that briefly here, not "
            "the work itself.\n- With no one named, it's a thread of your own: you do the work there, from the brief.\n- With agents or "
            "teams named in \"with\", it's a chat between you and them with no user in it: they answer what you say and bring each other "
            "in, and it reports back to you (after " +
            QString::number(TeamSeat::mostRepliesOfAgents) +
            " replies at most). A team named is answered for by its lead. They must be on the project you're in, or on a team with you. "
            "Use it to work something out together, or, as a team's lead, to get your team's view before you speak for it.\n- With "
            "\"project\", the work is handed to that project: its lead takes it, in the project. The Chief of Staff does this when the "
            "user raises something that belongs to a project.\nThe brief is all a thread starts with: put in it what it's for, what's been "
            "decided or found that bears on it, and what done looks like. To say more in a thread you began, give its \"thread\" with what "
            "to say as the brief.",
        .inputSchema = R"json({
  "type": "object",
  "properties": {
    "title": {"type": "string", "description": "What the thread is for, in a few words: Menu page copy"},
    "brief": {"type": "string", "description": "Everything the thread needs: what it's for, what's decided or found that bears on it, what done looks like. In a chat between agents, it's what you say first"},
    "with": {"type": "array", "items": {"type": "string"}, "description": "Handles of the agents or teams to work it out with, e.g. @rex, @design. Leave out for a thread of your own"},
    "project": {"type": "string", "description": "A project to hand the work to, e.g. ::cafe-site: its lead takes it. Leave out otherwise"},
    "thread": {"type": "string", "description": "To say more in a thread you began: the reference its result gave (e.g. project/cafe-site/3f2a…). Leave out for a new one"}
  },
  "required": ["title", "brief"]
})json",
        .strict = false};
    return definition;
}

namespace {

struct Fields {
    QString title, brief, project, thread;
    QStringList with;
};

}

static Fields fieldsIn(const ToolInput &input)
{
    const QString one = input.text("with");
    Fields fields{.title = input.text("title"),
        .brief = input.text("brief"),
        .project = input.text("project").toLower(),
        .thread = input.text("thread"),
        .with = one.isEmpty() ? input.texts("with") : QStringList{one}};
    if (fields.project.startsWith(Project::mark))
        fields.project.remove(0, 2);
    return fields;
}

QString StartThreadTool::summary(const ToolInput &input) const
{
    const Fields fields = fieldsIn(input);
    QStringList names;
    if (!fields.project.isEmpty())
        names.append(Project::mark + fields.project);
    for (const QString &name : fields.with)
        names.append(name.startsWith('@') ? name : '@' + name);
    QStringList parts{fields.title, names.join(", ")};
    parts.removeAll("");
    return parts.join(" · ");
}

static QString lineOf(const QString &text)
{
    return Text::first(text.simplified(), 160);
}

namespace {

struct OpenChat {
    std::shared_ptr<TeamChat> chat;
    QStringList with;
    ThreadLink link;
};

// Finds or begins the chat that a call means.
class Chats {
public:
    Chats(const Fields &fields, const std::optional<ThreadLink> &carried, const ToolContext &context, const ToolContext &inner) :
        fields_(fields), carried_(carried), context_(context), inner_(inner)
    {
        static const QRegularExpression marks("^@+");
        for (const QString &name : fields.with)
            names_.append(QString(name).remove(marks).toLower());
        names_.removeAll(context.agent.handle);
    }

    OpenChat open()
    {
        const std::optional<Project> project = this->project();
        return project ? ofProject(*project) : ofTeam();
    }

private:
    template <class Place>
    const Place *carried() const
    {
        return carried_ ? std::get_if<Place>(&carried_->place) : nullptr;
    }

    std::optional<Project> project() const
    {
        std::optional<Project> project = carried<ThreadLink::TeamChat>() ? std::nullopt : context_.project;
        if (const auto *place = carried<ThreadLink::ProjectChat>())
            project = permitted(Projects::named(place->project, Projects::folder()));
        if (fields_.project.isEmpty())
            return project;
        project = permitted(Projects::named(fields_.project, Projects::folder()));
        if (!project)
            throw Failure("There's no project called ::" + fields_.project + '.');
        return project;
    }

    // Not everybody brings work, or itself, into a project's chats.
    std::optional<Project> permitted(const std::optional<Project> &project) const
    {
        if (project && !context_.agent.isChiefOfStaff && !project->member(context_.agent.handle) &&
            (!context_.project || context_.project->handle != project->handle))
            throw Failure("Work is handed to a project by the Chief of Staff, or by someone on it. Ask the Chief of Staff with ask_agent.");
        return project;
    }

    // What `names_` holds once others have taken the place of one of them.
    void replace(const QString &name, const QList<Participant<Agent>> &agents)
    {
        const qsizetype at = names_.indexOf(name);
        if (at < 0)
            return;
        names_.removeAt(at);
        qsizetype next = at;
        for (const auto &[agent, part] : agents)
            if (agent.handle != context_.agent.handle)
                names_.insert(next++, agent.handle);
    }

    template <class Place, class Open, class Begin>
    std::shared_ptr<TeamChat> chat(Open open, Begin begin) const
    {
        const Place *place = carried<Place>();
        const std::shared_ptr<TeamChat> chat = !carried_ ? begin() : place ? open(place->chat) : nullptr;
        if (!chat)
            throw Failure("There's no thread " + fields_.thread + " to carry on: start a new one.");
        return chat;
    }

    OpenChat ofProject(const Project &project)
    {
        if (names_.isEmpty()) {
            const std::optional<Agent> lead = ProjectChats::lead(project);
            if (!lead || lead->handle == context_.agent.handle)
                throw Failure(project.name + " has no lead to take this but you. Name who it's for in \"with\".");
            names_ = {lead->handle};
        }
        // The lead of a team, naming it, means its members.
        for (const auto &[team, part] : Projects::memberTeams(project, Agents::folder()))
            if (team.lead == context_.agent.handle)
                replace(team.handle, Teams::agents(team, project.handle, Agents::folder()));
        const std::shared_ptr<TeamChat> chat =
            this->chat<ThreadLink::ProjectChat>([&](const QString &id) { return ProjectChats::open(id, project, inner_); },
                [&] { return ProjectChats::begin(project, inner_); });
        return {chat, names_, {ThreadLink::ProjectChat{project.handle, chat->id}}};
    }

    OpenChat ofTeam()
    {
        QList<Team> teams = Teams::having(context_.agent.handle, Teams::folder());
        if (const auto *place = carried<ThreadLink::TeamChat>())
            teams.removeIf([&](const Team &team) { return team.handle != place->team; });
        const auto team = std::ranges::find_if(teams, [&](const Team &team) {
            return std::ranges::all_of(names_, [&](const QString &name) { return name == team.handle || team.member(name); });
        });
        if (team == teams.end())
            throw Failure("A chat between agents is for those on a project you're in, or on a team with you. " +
                (names_.isEmpty() ? QString("You're on no team")
                                  : '@' + names_.join(", @") + (names_.size() == 1 ? " isn't" : " aren't") + " on one with you") +
                ": ask with ask_agent instead.");
        if (names_.isEmpty() || names_.contains(team->handle)) {
            names_ = {team->handle};
            replace(team->handle, TeamChats::speakers(*team));
        }
        const std::shared_ptr<TeamChat> chat = this->chat<ThreadLink::TeamChat>(
            [&](const QString &id) { return TeamChats::open(id, *team, inner_); }, [&] { return TeamChats::begin(*team, inner_); });
        return {chat, names_, {ThreadLink::TeamChat{team->handle, chat->id}}};
    }

    const Fields &fields_;
    const std::optional<ThreadLink> &carried_;
    const ToolContext &context_;
    const ToolContext &inner_; // for whoever speaks in the chat
    QStringList names_;
};

}

static ToolOutput refused(const QString &why)
{
    return ToolOutput::refused(why, lineOf(why));
}

static ToolOutput ownThread(
    const Fields &fields, const std::optional<QString> &session, const ToolContext &context, const ToolContext &inner)
{
    const AgentConversations::Thread thread = context.conversations->thread(context.agent, fields.title, fields.brief, session, inner);
    const ThreadLink link{ThreadLink::Session{thread.id}};
    return {.text = "What came of the thread (" + link.words() + "):\n\n" + thread.reply +
            "\n\n(What it made is shown in the thread, not in this chat.)",
        .summary = "Done · " + lineOf(thread.reply) + link.mark()};
}

static ToolOutput resultOf(const TeamChat::Conference &conference, const ThreadLink &link)
{
    using Kind = TeamChat::Line::Kind;
    QStringList shown;
    QString last = "No one answered";
    qint64 replies = 0;
    for (const TeamChat::Line &line : conference.said) {
        shown.append((line.kind == Kind::Note ? "(The chat)" : '@' + line.from) + ": " + line.text);
        if (line.kind != Kind::Reply)
            continue;
        ++replies;
        last = '@' + line.from + ": " + lineOf(line.text);
    }
    shown.append(
        conference.isFull ? "It has had all its replies: take it from here." : "To say more in it, give thread: " + link.words() + '.');
    return {.text = "What was said in the thread (" + link.words() + "):\n\n" + shown.join("\n\n"),
        .summary = QString::number(replies) + (replies == 1 ? " reply · " : " replies · ") + last + link.mark(),
        .succeeded = replies > 0};
}

ToolOutput StartThreadTool::run(const ToolInput &input, const ToolContext &context) const
{
    const Fields fields = fieldsIn(input);
    if (fields.brief.isEmpty())
        return refused("A thread needs a brief: what it's for, and what done looks like.");
    if (context.threadDepth > deepest)
        return refused(
            "This is already a thread begun from a thread, so it can't begin another. Answer with what you have, or ask one agent "
            "with ask_agent.");
    if (context.agent.isDefault() || !context.conversations)
        return refused("Threads are begun by an agent, in a session: this isn't one.");
    ToolContext inner = context;
    inner.browser = nullptr; // the user gave it to this chat's agent alone
    ++inner.threadDepth;

    const std::optional<ThreadLink> carried = ThreadLink::parse(" [thread:" + fields.thread + ']').second;
    if (const auto *own = carried ? std::get_if<ThreadLink::Session>(&carried->place) : nullptr)
        return ownThread(fields, own->id, context, inner);
    if (!carried && fields.with.isEmpty() && fields.project.isEmpty())
        return ownThread(fields, {}, context, inner);
    if (!context.apiKey)
        return refused("Chats between agents aren't available here.");
    const OnTeamChatEvent report = [report = context.report](const TeamChatEvent &event) {
        if (const auto *step = std::get_if<TeamChatEvent::Step>(&event.what))
            report(AgentEvent::ofAgent(step->handle, step->event));
    };
    try {
        const OpenChat open = Chats(fields, carried, context, inner).open();
        return resultOf(
            open.chat->confer(context.agent, fields.brief, open.with, fields.title, *context.outsideContent, report), open.link);
    } catch (const Failure &failure) {
        return refused(failure.message());
    }
}
