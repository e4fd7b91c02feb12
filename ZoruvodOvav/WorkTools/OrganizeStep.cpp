#include "WorkTools/OrganizeStep.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Records/Agent.h"

#include <QRegularExpression>

using Kind = OrganizeStep::Kind;

QList<OrganizeStep> OrganizeStep::read(const ToolInput &input)
{
    const Json *actions = JsonObject::member(input.fields(), "actions");
    if (!actions || !actions->is_array() || !std::ranges::all_of(*actions, [](const Json &action) { return action.is_object(); }))
        return {};
    QList<OrganizeStep> steps;
    for (const Json &action : *actions) {
        const Json *does = JsonObject::member(action, "do");
        if (does && does->is_array() && !does->empty())
            does = &does->front();
        if (const auto kind = does && does->is_string() ? valueNamed<Kind>(does->get<QString>()) : std::nullopt)
            steps.append({*kind, action});
    }
    return steps;
}

QString OrganizeStep::bare(const QString &handle)
{
    static const QRegularExpression marks("^(::|@+)");
    return handle.trimmed().remove(marks).toLower();
}

QString OrganizeStep::text(const char *key) const
{
    return ToolInput::text(fields, key);
}

QStringList OrganizeStep::handles(const char *key) const
{
    QStringList handles;
    if (const Json *list = JsonObject::member(fields, key); list && list->is_array())
        for (const Json &item : *list)
            if (item.is_string())
                handles.append(bare(item.get<QString>()));
    handles.removeAll("");
    return handles;
}

QString OrganizeStep::handle() const
{
    const QString given = bare(text("handle"));
    return given.isEmpty() ? Agents::handle(text("name")) : given;
}

QStringList OrganizeStep::missing() const
{
    static const QHash<Kind, QStringList> needed{
        {Kind::CreateProject, {"name"}},
        {Kind::CreateTeam, {"name"}},
        {Kind::CreateAgent, {"name", "instructions"}},
        {Kind::CreatePerson, {"name"}},
        {Kind::AddMember, {"to", "member"}},
        {Kind::RemoveMember, {"to", "member"}},
        {Kind::SetLead, {"to"}},
        {Kind::SetBrief, {"to", "brief"}},
    };
    QStringList missing = needed.value(kind);
    missing.removeIf([this](const QString &key) { return !text(key.toUtf8().constData()).isEmpty(); });
    return missing;
}

// A second line would look like a change of its own.
QString OrganizeStep::title() const
{
    const auto line = [this](const char *key) { return text(key).simplified(); };
    const QString name = line("name"), to = line("to"), member = '@' + bare(line("member")), lead = bare(line("lead"));
    const QString who = name + " (@" + handle().simplified() + ')', role = Text::following(" · ", line("role"));
    switch (kind) {
    case Kind::List:
        return "List what the workspace has";
    case Kind::CreateProject:
        return "Create the project “" + name + "”";
    case Kind::CreateTeam:
        return "Create the team “" + name + "”";
    case Kind::CreateAgent:
        return "Create the agent " + who + role;
    case Kind::CreatePerson:
        return "Add " + who + " as a person" + role;
    case Kind::AddMember:
        return "Put " + member + " on " + to + (line("part").isEmpty() ? "" : " (" + line("part") + ')');
    case Kind::RemoveMember:
        return "Take " + member + " off " + to;
    case Kind::SetLead:
        return lead.isEmpty() ? "Leave " + to + " with no lead" : "Make @" + lead + " the lead of " + to;
    case Kind::SetBrief:
        break;
    }
    return "Write the brief of " + to;
}

QString OrganizeStep::detail() const
{
    QStringList lines;
    if (const QString description = text("description"); !description.isEmpty())
        lines.append(description);
    if (const QStringList members = handles("members"); !members.isEmpty())
        lines.append("Members: @" + members.join(", @"));
    if (const QString lead = text("lead"); !lead.isEmpty() && kind != Kind::SetLead)
        lines.append("Lead: @" + bare(lead));
    if (const QString model = text("model"); !model.isEmpty() && kind == Kind::CreateAgent)
        lines.append("Brain: " + model);
    for (const char *key : {"instructions", "brief"})
        if (const QString words = text(key); !words.isEmpty())
            lines += {"", words};
    return lines.join('\n');
}

QString OrganizeStep::summary() const
{
    const QString name = text("name").isEmpty() ? text("to") : text("name");
    return nameOf(kind).replace('_', ' ') + Text::following(" ", name.simplified());
}
