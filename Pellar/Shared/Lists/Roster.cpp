#include "Shared/Lists/Roster.h"

#include "Platform/RunningWork.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

Roster::Roster(const Workspace &workspace, const std::function<Show()> &read) : workspace_(workspace), read_(read)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::arranged, this, [this] { refresh(); });
    refresh();
}

void Roster::refresh(const std::function<void()> &then)
{
    waiting_.append(then);
    reading_ = Errand([workspace = workspace_, read = read_] { return Workspaces::within(workspace, read); },
        [this](std::future<Show> found) {
            const auto waiting = std::exchange(waiting_, {});
            troubleWith([&] { found.get()(); }); // what can't be read stays as it was shown
            set_isRead(true);
            for (const auto &then : waiting)
                then();
        });
}

void Roster::remove(
    const QString &handle, const QString &folder, const CloseChats &closeChats, const std::function<void()> &work, Outcome *outcome)
{
    const auto done = [this, handle, told = Outcome::await<void>(outcome)](std::future<void> removed) {
        QStringList others = leaving();
        others.removeOne(handle);
        set_leaving(others);
        told(std::move(removed));
    };
    const auto end = [folder, work] {
        const RunningWork::Leaving leaving(folder);
        work();
    };
    set_leaving(leaving() + QStringList{handle});
    closeChats([=, this, self = weak_from_this().lock(), here = QPointer(this)] {
        if (here)
            change(end, std::function<void(std::future<void>)>(done));
    });
}
