#include "Home/QuickStart.h"

#include "Chat/Composer/Drafts.h"
#include "Platform/DataFolder.h"
#include "Records/Blueprint.h"
#include "Tools/Tools.h"

// What a start without a blueprint is done with.
static bool hasTool(const Capability &capability)
{
    static const QMap<QString, QString> tools{{"images", "generate_image"}, {"video", "generate_video"}, {"music", "generate_music"}};
    return Tools::tool(tools[capability.id]) != nullptr;
}

// What is written on pages that are there for every workspace is kept in the default one.
static Workspace everywhere()
{
    Workspace workspace;
    workspace.handle = Workspaces::defaultHandle;
    workspace.folder = DataFolder::path();
    return workspace;
}

void QuickStart::setPage(const QString &page)
{
    page_ = page;
    draft_ = Drafts::shared().of("page/" + page, everywhere());
    emit draftChanged();
}

CapabilityRequest *QuickStart::wanted(const Capability &capability)
{
    CapabilityRequest *&request = wanted_[capability.id];
    if (!request)
        request = new CapabilityRequest(capability, "QuickStart/" + capability.id, everywhere(), this);
    return request;
}

void QuickStart::begin(CapabilityRequest *request, const QString &folder, const Workspace &workspace)
{
    request->begin(folder, [=, this](const WorkRequest &work) { emit begun(request, work, workspace); });
}

void QuickStart::refresh()
{
    const auto find = [] {
        QStringList names;
        for (const Blueprint &blueprint : Blueprints::discover().blueprints)
            names += blueprint.name;
        QList<Capability> offered;
        for (const Capability &capability : Capability::all())
            if (capability.blueprint.isEmpty() ? hasTool(capability) : names.contains(capability.blueprint))
                offered += capability;
        return offered;
    };
    errands_.start(find, [this](std::future<QList<Capability>> found) { set_offered(found.get()); });
}
