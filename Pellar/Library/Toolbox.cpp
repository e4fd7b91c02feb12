#include "Library/Toolbox.h"

#include "Shared/Workspaces/OfWorkspace.h"

Toolbox::Toolbox(const Workspace &workspace) :
    workspace_(workspace), plugins_(ofWorkspace<PluginRoster>(workspace)), knowledge_(ofWorkspace<KnowledgeLibrary>(workspace))
{
    connect(plugins(), &PluginRoster::itemsChanged, this, &Toolbox::settle);
    connect(this, &Toolbox::kindChanged, this, &Toolbox::settle);
    connect(knowledge(), &KnowledgeLibrary::bundlesChanged, this, [this] {
        const auto isOpen = [this](const ListedBundle &listed) { return listed.bundle.key() == bundle_->bundle().key(); };
        if (bundle_ && std::ranges::none_of(knowledge()->bundles(), isOpen))
            closeBundle();
    });
}

void Toolbox::settle()
{
    const auto found = std::ranges::find_if(
        plugins()->items(), [&](const PluginItem &item) { return item.kind == kind() && item.name == chosen_.value(kind()); });
    set_plugin(found == plugins()->items().end() ? std::nullopt : std::optional(*found));
}

void Toolbox::choose(const QString &name)
{
    chosen_[kind()] = name;
    settle();
}

void Toolbox::open(const ListedBundle &listed)
{
    finding_ = {};
    if (bundle_ && bundle_->bundle().key() == listed.bundle.key())
        return;
    const auto before = std::exchange(bundle_, std::make_unique<BundleReader>(listed, workspace_));
    emit bundleChanged(); // views let go of the one before
}

void Toolbox::toggleBundle(const ListedBundle &listed)
{
    bundle_ && bundle_->bundle().key() == listed.bundle.key() ? closeBundle() : open(listed);
}

void Toolbox::closeBundle()
{
    const auto before = std::exchange(bundle_, nullptr);
    emit bundleChanged();
}

void Toolbox::showSkill(const QString &name)
{
    set_page(Plugins);
    set_kind(PluginKind::Skills);
    choose(name);
    plugins()->refresh();
}

void Toolbox::showBundle(const QString &key)
{
    set_page(Knowledge);
    const auto find = [workspace = workspace_, key]() -> std::optional<ListedBundle> {
        for (const ListedBundle &listed : Workspaces::within(workspace, KnowledgeLibrary::read))
            if (listed.bundle.key() == key)
                return listed;
        return {};
    };
    finding_ = Errand(find, [this](std::future<std::optional<ListedBundle>> found) {
        if (const std::optional<ListedBundle> listed = found.get())
            open(*listed);
    });
}
