#include "Library/Bundles/DiveBundle.h"

#include "Library/Bundles/BundleWindows.h"

DiveBundle::DiveBundle(QObject *parent) : QObject(parent)
{
    connect(this, &DiveBundle::folderChanged, this, &DiveBundle::refresh);
    connect(this, &DiveBundle::workspaceChanged, this, &DiveBundle::refresh);
}

void DiveBundle::refresh()
{
    errand_ = {};
    if (folder().isEmpty() || workspace().folder.isEmpty())
        return;
    const auto find = [folder = folder(), workspace = workspace()] {
        return Workspaces::within(workspace, [&] { return KnowledgeLibrary::bundleOfDive(folder); });
    };
    errand_ = Errand(find, [this](std::future<std::optional<ListedBundle>> found) {
        bundle_ = found.get();
        set_isThere(bundle_.has_value());
    });
}

void DiveBundle::open() const
{
    if (bundle_)
        BundleWindows::shared().show(*bundle_, workspace());
}
