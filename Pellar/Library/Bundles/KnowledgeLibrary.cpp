#include "Library/Bundles/KnowledgeLibrary.h"

#include "Creations/Kinds/DeepDive/DeepDive.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Records/Project.h"
#include "Records/RecordFile.h"

QString ListedBundle::counts() const
{
    return Text::counted(documents, "document") + (drafts > 0 ? QString(" · %1 not yet verified").arg(drafts) : QString());
}

static ListedBundle listed(const KnowledgeBundle &bundle, const std::optional<Project> &project)
{
    const QList<KnowledgeDocument> documents = Knowledge::summaries(bundle);
    return {.bundle = bundle,
        .projectName = project ? std::optional(project->name) : std::nullopt,
        .documents = int(documents.size()),
        .drafts = int(std::ranges::count(documents, "draft", &KnowledgeDocument::status))};
}

static QList<ListedBundle> bundlesOf(const std::optional<Project> &project)
{
    QList<ListedBundle> bundles;
    for (const KnowledgeBundle &bundle :
        Knowledge::bundles(Knowledge::folder(project), project ? std::optional(project->handle) : std::nullopt))
        bundles.append(listed(bundle, project));
    std::ranges::stable_sort(bundles, Text::isBefore, [](const ListedBundle &listed) { return listed.bundle.title; });
    return bundles;
}

QList<ListedBundle> KnowledgeLibrary::read()
{
    QList<ListedBundle> all = bundlesOf({});
    QList<Project> projects = Projects::discover().projects;
    std::ranges::stable_sort(projects, {}, &Project::name);
    for (const Project &project : projects)
        all += bundlesOf(project);
    return all;
}

static std::optional<Project> projectOf(const QString &key)
{
    return key.contains('/') ? Projects::named(key.section('/', 0, 0), Projects::folder()) : std::nullopt;
}

std::optional<KnowledgeBundle> KnowledgeLibrary::bundle(const QString &key)
{
    const std::optional<Project> project = projectOf(key);
    const QString handle = key.section('/', -1);
    if (handle.isEmpty() || handle.startsWith('.'))
        return {};
    const std::optional<KnowledgeBundle> bundle =
        Knowledge::read(Knowledge::folder(project) + '/' + handle, project ? std::optional(project->handle) : std::nullopt);
    return bundle && bundle->key() == key ? bundle : std::nullopt;
}

std::optional<ListedBundle> KnowledgeLibrary::bundleOfDive(const QString &folder)
{
    const std::optional<KnowledgeBundle> bundle = DeepDive::bundleOf(RecordFile::json(folder + "/plan.json"));
    return bundle ? std::optional(listed(*bundle, projectOf(bundle->key()))) : std::nullopt;
}

void KnowledgeLibrary::refresh()
{
    // The reading that began last counts: an earlier one is let go.
    errand_ = Errand([workspace = workspace_] { return Workspaces::within(workspace, read); },
        [this](std::future<QList<ListedBundle>> read) {
            set_bundles(read.get());
            set_isRead(true);
        });
}
