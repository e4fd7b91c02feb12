/*
 * Keeps the list of workspaces found in one data folder, and which of them is current. Entering
 * and removing both lead to a new reading of the folder, which finds the current one again by its
 * handle. What the whole program shares, such as the theme, is touched only when the folder is the
 * program's own.
 */
#include "Shared/WorkspaceSwitch.h"

#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/RunningWork.h"
#include "Shared/WorkspaceChanges.h"
#include "Themes/ThemeChoice.h"

WorkspaceSwitch::WorkspaceSwitch(const QString &data) : data_(data)
{
    all_.show(Workspaces::discover(data_));
    // `first()` needs a list that isn't empty, so the reading must have found at least one
    // workspace.
    set_current(isOfThisProgram() ? Workspaces::shown() : all_.rows().first());
}

const QStringList &WorkspaceSwitch::symbols()
{
    static const QStringList symbols{"house.fill", "briefcase.fill", "building.2.fill", "person.2.fill", "graduationcap.fill", "book.fill",
        "hammer.fill", "wrench.and.screwdriver.fill", "terminal.fill", "cpu.fill", "flask.fill", "chart.bar.fill", "paintbrush.fill",
        "pencil.and.ruler.fill", "camera.fill", "film.fill", "music.note", "gamecontroller.fill", "cart.fill", "creditcard.fill", "globe",
        "leaf.fill", "heart.fill", "star.fill"};
    return symbols;
}

bool WorkspaceSwitch::isOfThisProgram() const
{
    return data_ == DataFolder::path();
}

void WorkspaceSwitch::refresh()
{
    all_.show(Workspaces::discover(data_));
    // Takes over the record just read. Without a match the current one stays, which `forget`
    // relies on.
    for (const Workspace &workspace : all_.rows())
        if (workspace.handle == current().handle)
            return set_current(workspace);
}

void WorkspaceSwitch::makeCurrent(const Workspace &workspace)
{
    if (isOfThisProgram()) {
        Workspaces::open(workspace, true, data_);
        ThemeChoice::shared().enter(workspace.handle);
    }
    // Has to come before `refresh`, which looks for the current handle and would otherwise settle
    // on the workspace that was left.
    set_current(workspace);
    refresh();
}

void WorkspaceSwitch::remove(const Workspace &workspace, const std::function<void(const QString &)> &done)
{
    const auto end = [workspace, data = data_] {
        if (!workspace.isDefault())
            RunningWork::end(workspace.folder);
        Workspaces::remove(workspace, data);
    };
    errands_.start(end, [this, workspace, done](std::future<void> removed) {
        QString trouble;
        try {
            // Rethrows what failed in the errand, so the workspace is forgotten only once it is
            // really removed.
            removed.get();
            forget(workspace);
        } catch (const Failure &failure) {
            trouble = failure.message();
        }
        done(trouble);
    });
}

void WorkspaceSwitch::forget(const Workspace &workspace)
{
    if (isOfThisProgram()) {
        ThemeChoice::shared().forget(workspace.handle);
        emit WorkspaceChanges::shared().removed(workspace.handle);
    }
    refresh();
    if (current().handle == workspace.handle)
        makeCurrent(all_.rows().first());
}
