#include "Activity/RoutineEditor.h"

#include "Platform/Trouble.h"
#include "Shared/FormTexts.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <algorithm>

namespace {

// Forms that were left half filled in, by their workspace and their routine's handle, which is empty for a new one.
class LeftForms {
public:
    struct Form {
        std::optional<Routine> routine;
        RoutineDraft draft;
    };

    LeftForms()
    {
        QObject::connect(
            &WorkspaceChanges::shared(), &WorkspaceChanges::removed, [this](const QString &workspace) { forms_.remove(workspace); });
    }
    static LeftForms &shared()
    {
        static LeftForms forms;
        return forms;
    }

    // Nothing for another routine that has come to have the same handle.
    std::optional<Form> find(const QString &workspace, const std::optional<Routine> &routine) const
    {
        const auto forms = forms_.value(workspace);
        const auto form = forms.constFind(handle(routine));
        const bool isThere = form != forms.constEnd() && (!routine || form->routine->created == routine->created);
        return isThere ? std::optional(*form) : std::nullopt;
    }
    void keep(const QString &workspace, const Form &form) { forms_[workspace][handle(form.routine)] = form; }
    void drop(const QString &workspace, const std::optional<Routine> &routine) { forms_[workspace].remove(handle(routine)); }

private:
    static QString handle(const std::optional<Routine> &routine) { return routine ? routine->handle : QString(); }

    QHash<QString, QHash<QString, Form>> forms_;
};

}

static QString nameOf(const std::optional<Routine> &routine)
{
    return "Routine/" + (routine ? routine->handle : QString());
}

// The texts of a draft that the routine doesn't have, as they are kept for a later start of the program.
static void keep(const RoutineDraft &draft, const std::optional<Routine> &routine, const Workspace &workspace)
{
    FormTexts::Texts texts{{"name", draft.name}, {"prompt", draft.prompt}};
    if (routine)
        texts.removeIf([&](const auto &text) { return text.value() == (text.key() == "name" ? routine->name : routine->prompt); });
    texts.removeIf([](const auto &text) { return text.value().isEmpty(); });
    FormTexts::shared().keep(nameOf(routine), texts, workspace);
}

static void takeKept(RoutineDraft &draft, const std::optional<Routine> &routine, const Workspace &workspace)
{
    const FormTexts::Texts texts = FormTexts::shared().of(nameOf(routine), workspace);
    draft.name = texts.value("name", draft.name);
    draft.prompt = texts.value("prompt", draft.prompt);
}

RoutineEditor::RoutineEditor(QObject *parent) : RoutineFollower(parent)
{
    connect(this, &RoutineEditor::nowChanged, this, &RoutineEditor::update);
    connect(this, &RoutineEditor::entered, this, &RoutineEditor::leave);
    connect(this, &RoutineEditor::changed, this, &RoutineEditor::follow);
}

void RoutineEditor::add()
{
    open({});
}

void RoutineEditor::change(const Routine &routine)
{
    open(routine);
}

void RoutineEditor::open(const std::optional<Routine> &routine)
{
    workspace_ = roster().workspace();
    set_now(QDateTime::currentDateTimeUtc());
    const std::optional<LeftForms::Form> left = LeftForms::shared().find(workspace_.handle, routine);
    set_routine(routine);
    draft_ = left ? left->draft : routine ? RoutineDraft(*routine, now()) : RoutineDraft();
    if (left && routine)
        draft_.follow(*routine, *left->routine, now());
    if (!left)
        takeKept(draft_, routine, workspace_);
    set_trouble({});
    set_isSaving(false);
    agents_.clear();
    known_.clear();
    update();
    emit draftChanged();
    findDoers(draft_.project != (routine ? routine->project : QString()));
    findingProjects_ = Errand([workspace = workspace_] { return RoutineListings::projects(workspace); },
        [this](std::future<QList<Project>> found) {
            troubleWith([&] { known_ = found.get(); });
            list();
        });
    set_isOpen(true);
}

// Others, such as its agent, may change the routine while the user does: what the user has left alone is shown as they have it.
void RoutineEditor::follow()
{
    if (!isOpen() || isSaving() || !routine())
        return;
    const auto isSame = [this](const Routine &one) { return one.handle == routine()->handle && one.created == routine()->created; };
    const QList<Routine> routines = roster().routines();
    const auto current = std::ranges::find_if(routines, isSame);
    if (current == routines.end() || *current == *routine())
        return;
    RoutineDraft draft = draft_;
    draft.follow(*current, *routine(), now());
    set_routine(*current);
    setDraft(draft);
    update();
}

void RoutineEditor::setDraft(const RoutineDraft &draft)
{
    if (draft_ == draft)
        return;
    const bool isOtherProject = draft_.project != draft.project;
    draft_ = draft;
    LeftForms::shared().keep(workspace_.handle, {routine(), draft_});
    keep(draft_, routine(), workspace_);
    update();
    emit draftChanged();
    if (isOtherProject)
        findDoers(true);
}

// Who can't work on a project that was chosen meanwhile can't do the routine either.
void RoutineEditor::findDoers(bool isOtherProject)
{
    findingDoers_ = Errand([workspace = workspace_, project = draft_.project] { return RoutineListings::doers(workspace, project); },
        [this, isOtherProject](std::future<QList<Agent>> found) {
            if (!isOpen())
                return;
            const QString trouble = troubleWith([&] { agents_ = found.get(); });
            RoutineDraft draft = draft_;
            if (trouble.isEmpty() && isOtherProject && std::ranges::find(agents_, draft.agent, &Agent::handle) == agents_.end())
                draft.agent.clear();
            setDraft(draft);
            list();
        });
}

void RoutineEditor::update()
{
    const auto preview = draft_.preview(now());
    QStringList next;
    if (preview)
        for (const QDateTime &run : preview->next)
            next.append(RoutineListings::when(run, now()));
    set_preview(preview ? preview->words + ". Next: " + next.join(", ") + '.' : QString());
    const bool isUnwritten = draft_.kind == ScheduleKind::Custom && draft_.custom.trimmed().isEmpty();
    set_problem(isUnwritten ? QString() : draft_.problem(now()));
    set_canSave(routine() ? draft_.canSave(*routine(), now()) : draft_.canAdd(now()));
    list();
}

// What is chosen is always there to choose, whether it is known or not.
void RoutineEditor::list()
{
    const auto add = [](QStringList &handles, const QString &handle) {
        if (!handles.contains(handle))
            handles.append(handle);
    };
    QStringList doers{""}, projects{""};
    QVariantMap doerNames{{"", "Pellar"}}, projectNames{{"", "None"}};
    for (const Agent &agent : agents_) {
        doerNames[agent.handle] = agent.name;
        if (agent.isChiefOfStaff)
            doerNames[""] = agent.name;
        else
            add(doers, agent.handle);
    }
    for (const Project &project : known_) {
        projectNames[project.handle] = project.name;
        add(projects, project.handle);
    }
    for (auto [handle, handles, names] :
        {std::tuple(draft_.agent, &doers, &doerNames), std::tuple(draft_.project, &projects, &projectNames)}) {
        add(*handles, handle);
        if (!names->contains(handle))
            (*names)[handle] = handle;
    }
    set_doerNames(doerNames);
    set_doers(doers);
    set_projectNames(projectNames);
    set_projects(projects);
    QList<int> limits = RoutineDraft::limits();
    if (!limits.contains(draft_.limit))
        limits.insert(std::ranges::lower_bound(limits, draft_.limit), draft_.limit);
    set_limits(limits);
}

void RoutineEditor::giveUp()
{
    LeftForms::shared().drop(workspace_.handle, routine());
    FormTexts::shared().forget(nameOf(routine()), workspace_);
    set_isOpen(false);
}

void RoutineEditor::save()
{
    if (isSaving() || !canSave())
        return;
    set_isSaving(true);
    set_trouble({});
    const auto done = [self = QPointer(this), workspace = workspace_, routine = routine()](const QString &trouble) {
        if (trouble.isEmpty()) {
            LeftForms::shared().drop(workspace.handle, routine);
            FormTexts::shared().forget(nameOf(routine), workspace);
        }
        if (!self || self->workspace_.handle != workspace.handle || self->routine() != routine)
            return; // another form is open by now
        self->set_isSaving(false);
        self->set_trouble(trouble);
        if (trouble.isEmpty())
            self->set_isOpen(false);
    };
    if (routine())
        roster().save(draft_, *routine(), done);
    else
        roster().add(draft_, done);
}
