#include "WorkTools/AssignTasksTool.h"

#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/Task.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"
#include "Records/ProjectMembership.h"
#include "Tools/Shared/TaskTools.h"

using Status = ProjectTask::Status;

static constexpr int mostAtOnce = 4; // of one call

const ToolDefinition &AssignTasksTool::definition() const
{
    static const ToolDefinition definition{.name = "assign_tasks",
        .description = "Hand tasks of the project's plan to their owners, and get back what each did. Every task you give is worked on by "
                       "its owner in a session of its own in the project (the user can open it), all at the same time, so only give "
                       "together tasks that don't wait on each other or change the same files; hand out the next ones when these come "
                       "back. An owner sees its task and your instructions, not this conversation: say what it needs, where things are "
                       "and what to send back. Assigning a task again carries on its session, to ask for changes. Its tool calls follow "
                       "the user's permissions. For a quick question to a member, use ask_agent instead. A task that's a team's goes to "
                       "the team's lead, who splits it and hands its parts to the team's members the same way. The plan's tasks are "
                       "handed out from the session the user is in (by the lead, in a project with one); a team's parts, by that team's "
                       "lead.",
        .inputSchema = R"json({"type": "object", "properties": {
"tasks": {"type": "array", "description": "The tasks to hand out now", "items": {"type": "object", "properties": {
"id": {"type": "integer", "description": "The task's number in the plan"},
"instructions": {"type": "string", "description": "What its owner needs beyond the task's own text: where things are, what was decided, what to send back; or what to change, when it's assigned again"}
}, "required": ["id", "instructions"], "additionalProperties": false}}
}, "required": ["tasks"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

namespace {

struct Assignment {
    qint64 id = 0;
    QString instructions{};
};

struct Handout {
    ProjectTask task{};
    Agent owner{};
    QString instructions{};
    std::optional<Team> team{}; // whose lead the owner is, when the task is a team's
};

}

static QList<Assignment> assignmentsIn(const ToolInput &input)
{
    QList<Assignment> assignments;
    for (const Json &item : JsonObject::list(input.fields(), "tasks")) {
        if (!item.is_object())
            return {};
        assignments.append({JsonObject::integer(item, "id").value_or(0), ToolInput::text(item, "instructions")});
    }
    return assignments;
}

QString AssignTasksTool::summary(const ToolInput &input) const
{
    QStringList ids;
    for (const Assignment &assignment : assignmentsIn(input))
        ids.append(QString::number(assignment.id));
    return (ids.size() == 1 ? "task " : "tasks ") + ids.join(", ");
}

namespace {

// Who gets what. Everybody whom a call's tasks may go to is looked up once.
class Handouts {
public:
    Handouts(const TaskList &list, const Project &project, const ToolContext &context) :
        list_(list), project_(project), caller_(context.agent.handle), isFirst_(context.conversations->chain().size() == 1),
        mayHandOutPlan_(isFirst_ && !TaskTools::onlyTheLead(project, context, {})),
        teams_(Teams::available(project.handle, Teams::folder())), agents_(Agents::available(project.handle, Agents::folder()))
    {
    }

    void add(const Assignment &assignment)
    {
        try {
            work.append(handout(assignment));
        } catch (const Failure &problem) {
            problems.append(problem.message());
        }
    }

    QList<Handout> work;
    QStringList problems; // one sentence for each task that can't be handed out

private:
    template <class Record>
    static std::optional<Record> named(const QString &handle, const QList<Record> &records)
    {
        const auto found = std::ranges::find(records, handle, &Record::handle);
        return found == records.end() ? std::nullopt : std::optional(*found);
    }

    // The first reason that applies counts.
    Handout handout(const Assignment &assignment) const
    {
        const qint64 id = assignment.id;
        const auto found = std::ranges::find(list_.tasks, id, &ProjectTask::id);
        if (found == list_.tasks.end())
            throw Failure("There's no task " + QString::number(id) + '.');
        const ProjectTask &task = *found;
        const QString label = (task.isPart() ? "Part " : "Task ") + QString::number(id), &owner = task.owner;
        if (task.isPart() && !mayHandOutPart(task))
            throw Failure(label + " is part of a team's task: that team's lead hands it out.");
        if (!task.isPart() && !mayHandOutPlan_)
            throw Failure(label +
                (isFirst_ ? ": " + project_.name + " has a lead, @" + project_.lead + ", who hands out its tasks."
                          : ": this session was handed its work by another, so it can only hand out the parts of a task of a team it "
                            "leads."));
        if (std::ranges::any_of(work, [&](const Handout &handout) { return handout.task.id == id; }))
            throw Failure(label + " is given twice.");
        if (task.status == Status::Done)
            throw Failure(label + " is done. To have it changed, mark it todo with update_task first, or plan a new task.");
        if (owner.isEmpty())
            throw Failure(label + " has no owner: plan it again with one.");
        if (const std::optional<Team> team = named(owner, teams_))
            return {task, leadOf(*team, label), assignment.instructions, team};
        if (owner == caller_)
            throw Failure(label + " is yours: do it yourself.");
        const std::optional<Agent> agent = named(owner, agents_);
        if (agent && (task.isPart() || project_.member(owner)))
            return {task, *agent, assignment.instructions};
        if (const std::optional<Person> person = People::named(owner, People::folder()))
            throw Failure(label + " is " + person->name + "'s (@" + person->handle +
                "), a person, so it can't be handed out: it waits on them. Tell the user, or write " + person->name +
                " a message for the user to send; mark it with update_task once they've done it.");
        throw Failure(label + "'s owner, @" + owner + ", isn't one of the project's agents now: plan it again with another.");
    }

    bool mayHandOutPart(const ProjectTask &part) const
    {
        if (caller_.isEmpty())
            return isFirst_;
        const auto whole = std::ranges::find(list_.tasks, part.parent, &ProjectTask::id);
        const std::optional<Team> team = whole == list_.tasks.end() ? std::nullopt : named(whole->owner, teams_);
        return team && team->lead == caller_;
    }

    Agent leadOf(const Team &team, const QString &label) const
    {
        if (!caller_.isEmpty() && team.lead == caller_)
            throw Failure(label + " is your team's: split it with split_task, then hand out its parts.");
        if (const std::optional<Agent> lead = named(team.lead, agents_))
            return *lead;
        throw Failure(label + " is the " + team.name +
            " team's, which has no lead that can work here. Tell the user: they name one on the team's page, and so can the Chief of "
            "Staff.");
    }

    const TaskList &list_;
    const Project &project_;
    const QString caller_;
    const bool isFirst_; // nobody handed this session its work
    const bool mayHandOutPlan_;
    const QList<Team> teams_;
    const QList<Agent> agents_;
};

}

static QString messageOf(const Handout &handout, const Project &project, const QString &sender)
{
    const ProjectTask &task = handout.task;
    const QString id = QString::number(task.id);
    QStringList paragraphs{(task.isPart() ? "Part " + id + " of task " + QString::number(task.parent) : "Task " + id) + " of " +
            project.name + ": " + task.title,
        task.detail, handout.instructions};
    paragraphs.removeAll("");
    const QString closing = handout.team
        ? "It's the " + handout.team->name +
            " team's, which you lead. Split it into parts for the team's members with split_task (keep parts for yourself where that's "
            "right), hand them out with assign_tasks, check what comes back, and put it together. It's marked doing. When the whole of it "
            "is "
            "finished, mark it done with update_task, saying what came of it and where it is."
        : QString(
              "It's yours, and it's marked doing. When it's finished, mark it done with update_task, saying what came of it and where it "
              "is; if you can't finish it, leave it and say why.");
    return paragraphs.join("\n\n") + "\n\n(Handed to you by " + sender + " through assign_tasks. " + closing + " Your reply goes back to " +
        sender + ", not to the user: say what was done, where it is, and anything to check.)";
}

// Parts take their turn in the whole program. Whoever works on one may lead another team and hand out its parts: these have a place
// already, or such leads would wait for each other for ever.
static StoppableGate partsAtOnce(8);
static const Bound<bool> hasPlace;

template <class Work>
static auto inPlace(const ProjectTask &task, Work work)
{
    if (!task.isPart() || hasPlace.get())
        return work();
    return partsAtOnce.run([&] { return hasPlace.with(true, work); });
}

namespace {

struct Reply {
    QString text;
    bool hasCome = false;
};

}

static Reply replyTo(const Handout &handout, const Project &project, const ToolContext &context)
{
    const QString owner = '@' + handout.owner.handle,
                  sender = context.agent.isDefault() ? "the user's own session" : '@' + context.agent.handle;
    // Nobody works on it any more: unless it's done, it is to be done.
    const auto end = [&](const QString &why) {
        troubleWith([&] { ProjectTasks::end(handout.task.id, Text::first(why, 500), project, context.outsideContent->outside()); });
    };
    try {
        return inPlace(handout.task, [&] {
            throwIfCancelled();
            ProjectTasks::begin(handout.task.id, project);
            const QString reply = context.conversations->work(handout.task, handout.owner, messageOf(handout, project, sender), context);
            end(reply);
            return Reply{owner + " replied:\n\n" + reply, true};
        });
    } catch (const Cancelled &) {
        end({});
        throw;
    } catch (const std::exception &error) {
        end(QString::fromUtf8(error.what()));
        return {owner + " couldn't work on it: " + QString::fromUtf8(error.what())};
    }
}

static std::vector<Reply> repliesTo(const QList<Handout> &work, const Project &project, const ToolContext &context)
{
    std::vector<Reply> replies(work.size());
    std::atomic<qsizetype> next = 0;
    std::vector<Task<void>> workers;
    for (qsizetype worker = 0; worker < std::min<qsizetype>(mostAtOnce, work.size()); ++worker)
        workers.emplace_back([&] {
            for (qsizetype at = next++; at < work.size(); at = next++)
                replies[at] = replyTo(work[at], project, context);
        });
    for (Task<void> &worker : workers)
        worker.get();
    return replies;
}

ToolOutput AssignTasksTool::run(const ToolInput &input, const ToolContext &context) const
{
    if (!context.project)
        return TaskTools::outsideProject();
    const Project project = TaskTools::projectNow(context);
    if (!context.conversations)
        return ToolOutput::refused("Handing out tasks isn't available here.", "Not available");
    const TaskList before = ProjectTasks::load(project);
    Handouts handouts(before, project, context);
    for (const Assignment &assignment : assignmentsIn(input))
        handouts.add(assignment);
    if (!handouts.problems.isEmpty() || handouts.work.isEmpty())
        return ToolOutput::refused((handouts.problems.isEmpty() ? "Give at least one task." : handouts.problems.join('\n')) +
                "\n\nNothing was handed out. The tasks:\n\n" + ProjectTasks::listing(before, false),
            handouts.problems.value(0, "No tasks given"));

    const std::vector<Reply> replies = repliesTo(handouts.work, project, context);
    const TaskList now = ProjectTasks::read(project);
    QStringList sections, pieces;
    for (qsizetype at = 0; at < handouts.work.size(); ++at) {
        const auto &[task, owner, instructions, team] = handouts.work[at];
        const auto kept = std::ranges::find(now.tasks, task.id, &ProjectTask::id);
        const QString id = QString::number(task.id), status = nameOf(kept == now.tasks.end() ? Status::Doing : kept->status);
        sections.append("## Task " + id + ": " + task.title + " (@" + owner.handle + "), now " + status + "\n\n" + replies[at].text);
        pieces.append(id + ' ' + status);
    }
    return {.text = sections.join("\n\n") + "\n\n## The tasks now\n\n" + ProjectTasks::listing(now, false) +
            "\n\nCheck what came back against what each task asked for (read the files, not just the replies). A task that's todo isn't "
            "finished: assign it again saying what's missing, or mark it yourself if it is.",
        .summary = pieces.join(" · "),
        .succeeded = std::ranges::any_of(replies, &Reply::hasCome)};
}
