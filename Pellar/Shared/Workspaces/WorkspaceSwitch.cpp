/*
 * Lists the workspaces of one data folder, keeps the current one, and creates, changes and removes
 * them. The work on files runs as errands; their second function then reads the folder anew, moves
 * to another workspace where needed and reports the result, through an Outcome or, for a removal,
 * through `trouble`. Only a switch for the program's own data folder touches the theme and tells
 * WorkspaceChanges.
 */
#include "Shared/Workspaces/WorkspaceSwitch.h"

#include "Connectors/MCP/MCP.h"
#include "Platform/DataFolder.h"
#include "Platform/RunningWork.h"
#include "Platform/Trouble.h"
#include "Records/RecordFile.h"
#include "Shared/Workspaces/WorkspaceChanges.h"
#include "Themes/ThemeChoice.h"

WorkspaceSwitch::WorkspaceSwitch(const QString &data) : data_(data)
{
    all_.show(Workspaces::discover(data_));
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
    // Without a match the current one stays as it was, so `forget` can still see that it was the
    // one removed.
    for (const Workspace &workspace : all_.rows())
        if (workspace.handle == current().handle)
            return set_current(workspace);
}

void WorkspaceSwitch::makeCurrent(const Workspace &workspace)
{
    if (isOfThisProgram()) {
        Workspaces::open(workspace, true, data_);
        ThemeChoice::shared().enter(workspace.handle);
        // Compared before `set_current`, after which both handles would be equal. Making the
        // current one current again, as `change` does, therefore doesn't count as entering.
        if (workspace.handle != current().handle)
            emit WorkspaceChanges::shared().entered();
    }
    set_current(workspace);
    refresh();
}

QString WorkspaceSwitch::handle(const QString &name) const
{
    QStringList taken;
    for (const Workspace &workspace : all_.rows())
        taken.append(workspace.handle);
    return RecordFile::handleFor(name, "workspace", taken);
}

void WorkspaceSwitch::create(const QString &name, const QString &symbol, Outcome *outcome)
{
    // The handle is worked out here, from the rows as they are listed now, and not within the
    // errand.
    const auto make = [name = name.trimmed(), handle = handle(name), symbol, data = data_] {
        return Workspaces::create(name, handle, "", symbol, data);
    };
    errands_.start(make, [this, tell = Outcome::await<Workspace>(outcome)](std::future<Workspace> made) {
        std::promise<Workspace> entered;
        const auto enter = [&] {
            // Rethrows a failed creation, so nothing is entered then. The outcome gets its answer
            // only after the new workspace has become current.
            const Workspace workspace = made.get();
            makeCurrent(workspace);
            return workspace;
        };
        fulfil(entered, WorkContext::current(), std::optional(enter));
        tell(entered.get_future());
    });
}

void WorkspaceSwitch::change(const Workspace &workspace, const QString &name, const QString &symbol, Outcome *outcome)
{
    const auto write = [old = workspace, name = name.trimmed(), symbol] {
        // The symbol is written to what the renaming gave, not to the old record. When only the
        // symbol differs, nothing is renamed.
        const Workspace named = name == old.name ? old : Workspaces::rename(old, name);
        if (symbol != old.symbol)
            Workspaces::setSymbol(named, symbol);
    };
    errands_.start(write, [this, handle = workspace.handle, tell = Outcome::await<void>(outcome)](std::future<void> written) {
        refresh(); // also after a failure: the name may be there and the symbol not
        const auto changed = std::ranges::find(all_.rows(), handle, &Workspace::handle);
        // Looked for by handle, since name and symbol may differ now. If it is no longer listed
        // nobody is told of a change, but the outcome still gets its answer.
        if (changed != all_.rows().end()) {
            if (current().handle == handle)
                makeCurrent(*changed);
            if (isOfThisProgram())
                emit WorkspaceChanges::shared().renamed(handle);
        }
        tell(std::move(written));
    });
}

void WorkspaceSwitch::remove(const Workspace &workspace)
{
    // A second request for the same workspace is dropped while the first is under way.
    if (leaving().contains(workspace.handle))
        return;
    const auto end = [workspace, data = data_] {
        // Declared outside the condition so that it lasts until the errand's function returns,
        // past the removal of the folder and the forgetting of the secrets.
        std::optional<RunningWork::Leaving> leaving;
        if (!workspace.isDefault())
            leaving.emplace(workspace.folder);
        Workspaces::remove(workspace, data);
        // Given back as text instead of thrown: the workspace is already removed by then, and must
        // still be forgotten.
        return troubleWith([&] { MCP::forgetSecrets(workspace); });
    };
    set_leaving(leaving() + QStringList{workspace.handle});
    errands_.start(end, [this, workspace](std::future<QString> removed) {
        QStringList others = leaving();
        others.removeAll(workspace.handle);
        set_leaving(others);
        // A failed removal is rethrown by `get`, and the workspace stays listed. Secrets that
        // couldn't be forgotten are reported only after `forget` has run. When all went well, this
        // clears the trouble of an earlier removal.
        set_trouble(troubleWith([&] {
            const QString left = removed.get();
            forget(workspace);
            if (!left.isEmpty())
                throw Failure(left);
        }));
    });
}

void WorkspaceSwitch::forget(const Workspace &workspace)
{
    if (isOfThisProgram()) {
        ThemeChoice::shared().forget(workspace.handle);
        emit WorkspaceChanges::shared().removed(workspace.handle);
    }
    refresh();
    // Still true after `refresh` if the current workspace was the one removed; the first in the
    // list then takes its place.
    if (current().handle == workspace.handle)
        makeCurrent(all_.rows().first());
}
