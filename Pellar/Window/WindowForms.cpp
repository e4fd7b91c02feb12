#include "Window/WindowForms.h"

#include "Platform/DataFolder.h"
#include "Shared/FormTexts.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QMetaEnum>

WindowForms::WindowForms()
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, [this](const QString &workspace) {
        for (qsizetype at = all_.rowCount() - 1; at >= 0; --at)
            if (all_.rows().at(at).workspace == workspace)
                all_.remove(at);
    });
}

void WindowForms::enter(const Personnel *personnel, const ProjectRoster *projects)
{
    personnel_ = personnel;
    projects_ = projects;
    followed_ = std::make_unique<QObject>();
    connect(personnel->agents(), &AgentRoster::agentsChanged, followed_.get(), [this] { follow(); });
    connect(personnel->people(), &PeopleRoster::peopleChanged, followed_.get(), [this] { follow(); });
    connect(personnel->teams(), &TeamRoster::teamsChanged, followed_.get(), [this] { follow(); });
    connect(projects, &ProjectRoster::projectsChanged, followed_.get(), [this] { follow(); });
    const WindowForm *form = row(shown());
    if (form && form->kind != FormKind::Workspace)
        set_shown(0);
}

const WindowForm *WindowForms::row(int number) const
{
    const auto found = std::ranges::find(all_.rows(), number, &WindowForm::number);
    return found == all_.rows().end() ? nullptr : &*found;
}

WindowForms::Found WindowForms::find(const WindowForm &form) const
{
    const auto in = [](const Roster *roster, const auto &record) {
        return Found{roster->isRead(), record ? QVariant::fromValue(*record) : QVariant()};
    };
    switch (form.kind) {
    case FormKind::Agent:
        return in(personnel_->agents(), personnel_->agents()->anyAgent(form.handle));
    case FormKind::Human:
        return in(personnel_->people(), personnel_->people()->person(form.handle));
    case FormKind::Team:
        return in(personnel_->teams(), personnel_->teams()->anyTeam(form.handle));
    default:
        return in(projects_, projects_->project(form.handle));
    }
}

static QString nameOf(const WindowForm &form)
{
    return QString(QMetaEnum::fromType<FormKind::Value>().valueToKey(form.kind)) + '/' + form.handle;
}

// A form shows what has changed elsewhere. One whose record is gone goes with it, unless the user has it in front of them.
void WindowForms::follow()
{
    for (qsizetype at = all_.rowCount() - 1; at >= 0; --at) {
        WindowForm form = all_.rows().at(at);
        if (form.handle.isEmpty() || form.workspace != personnel_->workspace().handle)
            continue;
        const auto [isRead, record] = find(form);
        if (record.isValid()) {
            form.record = record;
            all_.change(at, form);
        } else if (isRead && form.number != shown()) {
            FormTexts::shared().forget(nameOf(form), personnel_->workspace());
            all_.remove(at);
        }
    }
}

void WindowForms::open(FormKind::Value kind, const QString &handle)
{
    const QString workspace = kind == FormKind::Workspace ? QString() : personnel_->workspace().handle;
    for (const WindowForm &form : all_.rows())
        if (form.kind == kind && form.workspace == workspace && form.handle == handle && !form.hasEnded)
            return set_shown(form.number);
    WindowForm form{.number = ++latest_, .kind = kind, .workspace = workspace, .handle = handle};
    if (!handle.isEmpty())
        form.record = find(form).record;
    if (!handle.isEmpty() && !form.record.isValid())
        return;
    all_.insert(all_.rowCount(), {form});
    set_shown(form.number);
}

void WindowForms::edit(const PersonnelChoice &who)
{
    using Kind = PersonnelChoice::Kind;
    open(who.kind == Kind::Agent ? FormKind::Agent : who.kind == Kind::Team ? FormKind::Team : FormKind::Human, who.handle);
}

void WindowForms::leave()
{
    set_shown(0);
    follow();
}

void WindowForms::leaveNew()
{
    const WindowForm *form = row(shown());
    if (form && (form->handle.isEmpty() || form->kind == FormKind::Members))
        set_shown(0);
}

// Only the main window's own workspace opens forms, but for that of a new workspace.
static std::optional<Workspace> workspaceOf(const WindowForm &form)
{
    return form.workspace.isEmpty() ? std::nullopt : Workspaces::named(form.workspace, DataFolder::path());
}

void WindowForms::follow(int number, QQuickItem *view) const
{
    const WindowForm *form = row(number);
    if (const std::optional<Workspace> workspace = form ? workspaceOf(*form) : std::nullopt)
        FormTexts::shared().follow(view, nameOf(*form), *workspace);
}

void WindowForms::end(int number)
{
    const WindowForm *form = row(number);
    if (!form)
        return;
    if (const std::optional<Workspace> workspace = workspaceOf(*form))
        FormTexts::shared().forget(nameOf(*form), *workspace);
    const qsizetype at = form - all_.rows().constData();
    if (number != shown())
        return all_.remove(at);
    WindowForm ended = *form;
    ended.hasEnded = true;
    all_.change(at, ended);
    set_shown(0);
}

void WindowForms::drop(int number)
{
    if (const WindowForm *form = row(number); form && form->hasEnded)
        all_.remove(form - all_.rows().constData());
}
