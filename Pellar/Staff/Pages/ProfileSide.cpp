#include "Staff/Pages/ProfileSide.h"

#include "Chat/OpenChats.h"
#include "Chat/Transcript/ChatLine.h"
#include "Chat/Transcript/ChatText.h"
#include "Formats/PathPattern.h"
#include "Library/Plugins/PluginRoster.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Records/Memory.h"
#include "Records/Skills.h"
#include "Sessions/AllChats/Activity.h"
#include "Shared/Profiles/ProfileLook.h"

#include <QRegularExpression>

static constexpr qsizetype mostSteps = 8;

ProfileSide::ProfileSide(QObject *parent) : ProfileReader(parent)
{
    connect(&OpenChats::shared(), &OpenChats::changed, this, &ProfileSide::refresh);
}

ProfileItem ProfileItem::of(const ToolStep &step)
{
    const auto shortened = ChatActivity::shortened;
    const QString input = shortened(step.input, 1000), summary = KeptVersion::parse(step.summary).first;
    const bool isPath = (input.startsWith('/') || input.startsWith("~/")) && !input.contains(' ');
    QString title = shortened(isPath ? input.section('/', -1, -1, QString::SectionSkipEmpty) : input, 70);
    if (title.isEmpty())
        title = shortened(summary, 70);
    if (title.isEmpty())
        title = step.name;
    const QString help = shortened(summary, 200);
    return {.title = title,
        .detail = step.name,
        .symbol = ChatActivity::symbol(step.name),
        .help = help.isEmpty() ? title : help,
        .at = step.at,
        .opens = step.session.value_or("")};
}

QString ProfileItem::standing(const ProjectTask &task)
{
    return QStringList{"To do", "Doing", "Done"}[int(task.status)];
}

ProfileItem ProfileItem::of(const ProjectTask &task)
{
    QStringList help{task.title, task.detail, task.result, Text::following("Not finished: ", task.unfinished)};
    help.removeAll("");
    return {.title = task.title,
        .detail = (task.owner.isEmpty() ? QString() : '@' + task.owner + " · ") + standing(task),
        .symbol = QStringList{"circle", "circle.lefthalf.filled", "checkmark.circle.fill"}[int(task.status)],
        .help = help.join('\n'),
        .opens = task.session};
}

QString ProfileItem::detailAt(const QDateTime &now) const
{
    return at.isValid() ? detail + " · " + ChatText::ago(at, now) : detail;
}

// One line for each file of a memory folder.
static QList<ProfileItem> notes(const QString &folder)
{
    const auto lines = [&](const QString &name) {
        QStringList lines;
        for (const QString &line : QString::fromUtf8(Files::read(folder + '/' + name).value_or("")).split('\n'))
            if (const QString trimmed = Text::trimmedOfSpaces(line); !trimmed.isEmpty() && !trimmed.startsWith("<!--"))
                lines.append(trimmed);
        return lines;
    };
    QList<ProfileItem> notes;
    const auto add = [&](const QString &name, const QString &line) {
        notes.append({.title = name, .detail = line, .symbol = "note.text"});
    };
    static const QRegularExpression heading("^#+[ \\t]*");
    if (const QStringList index = lines(Memory::indexName); !index.isEmpty())
        add(Memory::indexName, QString(index.first()).remove(heading));
    for (const Memory::File &file : Memory::files(folder))
        add(file.name, file.firstLine);
    if (const QStringList log = lines(Memory::logName); !log.isEmpty())
        add(Memory::logName, log.last());
    return notes;
}

static QList<ProfileItem> items(const QList<ToolStep> &steps)
{
    QList<ProfileItem> items;
    for (const ToolStep &step : steps)
        items.append(ProfileItem::of(step));
    return items;
}

ProfileSide::Read ProfileSide::read(const Whose &whose)
{
    Read read;
    if (const auto *agent = std::get_if<Agent>(&whose)) {
        read.memory = notes(agent->memoryFolder());
        read.activity = items(Activity::ofAgent(*agent, {}, mostSteps, SessionStore()));
        QList<Skill> skills = Skills::discover().skills;
        std::ranges::stable_sort(skills, {}, &Skill::name);
        for (const Skill &skill : skills)
            if (!skill.userOnly)
                read.skills.append({.title = PluginItem::titleOf(skill.name),
                    .detail = skill.description,
                    .symbol = "wand.and.stars",
                    .help = skill.description,
                    .opens = skill.name});
    }
    if (const auto *team = std::get_if<Team>(&whose))
        read.activity = items(Activity::ofTeam(*team, {}, mostSteps));
    if (const auto *project = std::get_if<Project>(&whose)) {
        read.memory = notes(project->memoryFolder());
        read.activity = items(Activity::ofProject(*project, {}, mostSteps, SessionStore()));
        read.tasks = ProjectTasks::read(*project);
    }
    return read;
}

QList<ProfileItem> ProfileSide::facts(const QVariant &record)
{
    if (record.canConvert<Project>()) {
        const auto project = record.value<Project>();
        return {{.title = "Handle", .detail = project.reference()},
            {.title = "Members", .detail = ProfileLook::members(project.members.size())},
            {.title = "Lead", .detail = project.lead.isEmpty() ? "None" : '@' + project.lead},
            {.title = "Files", .detail = PathPattern::abbreviated(project.folder)}};
    }
    const auto agent = record.value<Agent>();
    const auto listed = [](const QStringList &names, const QString &none) { return names.isEmpty() ? none : names.join(", "); };
    const std::optional<Model> brain = agent.brain();
    return {{.title = "Handle", .detail = '@' + agent.handle}, {.title = "Model", .detail = brain ? brain->name : "None"},
        {.title = "Works in", .detail = agent.folder ? PathPattern::abbreviated(*agent.folder) : "No folder set"},
        {.title = "Projects", .detail = listed(agent.projects, "Independent")},
        {.title = "Connectors", .detail = agent.connectors ? listed(*agent.connectors, "None") : "All"}};
}

std::function<ProfileReader::Show()> ProfileSide::reading(const Whose &whose)
{
    return [this, whose]() -> Show { return [this, read = read(whose)] { show(read); }; };
}

void ProfileSide::clear()
{
    show({});
}

void ProfileSide::show(const Read &read)
{
    QList<ProfileItem> tasks;
    for (const ProjectTask &task : read.tasks.planned())
        tasks.append(ProfileItem::of(task));
    set_memory(read.memory);
    set_skills(read.skills);
    set_activity(read.activity);
    set_tasks(tasks);
    set_progress(read.tasks.isEmpty() ? QString() : read.tasks.progress());
    set_goal(read.tasks.goal);
}
