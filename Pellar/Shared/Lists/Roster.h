#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Workspace.h"
#include "Shared/Outcome.h"

#include <QtQml/qqmlregistration.h>

// The records of one kind in a workspace. All work on their files is done away from the main thread; the lists show what stands there,
// also what agents have changed. A change goes on to its end when the roster is let go of meanwhile.
class Roster : public QObject, public std::enable_shared_from_this<Roster> {
    Q_OBJECT
    QML_ANONYMOUS
    OBSERVED(bool, isRead) // before that nobody knows whether there are any
    OBSERVED(QStringList, problems) // one sentence for each record that the lists lack because it can't be read
    OBSERVED(QStringList, leaving) // the handles of those that are being removed. Their chats have ended; new ones mustn't begin.

public:
    const Workspace &workspace() const { return workspace_; }
    Q_INVOKABLE void refresh()
    {
        refresh([] {});
    }
    // `then` is called when the lists show what stands there now, or later.
    void refresh(const std::function<void()> &then);

protected:
    // `read` runs in the workspace; what it gives shows what was read, on the main thread.
    using Show = std::function<void()>;
    Roster(const Workspace &workspace, const std::function<Show()> &read);
    void showProblems(const QStringList &problems) { set_problems(problems); }

    // Does the work in the workspace, and reads anew, also when it failed. `done` is called after that.
    template <class Work>
    void change(Work work, const std::function<void(std::future<std::invoke_result_t<Work>>)> &done)
    {
        using Result = std::future<std::invoke_result_t<Work>>;
        errands_.start([workspace = workspace_, work = std::move(work)] { return Workspaces::within(workspace, work); },
            [this, done, self = weak_from_this().lock()](Result ended) {
                refresh([done, self, result = std::make_shared<Result>(std::move(ended))] { done(std::move(*result)); });
            });
    }
    template <class Work>
    void change(Work work, Outcome *outcome)
    {
        change(std::move(work), Outcome::await<std::invoke_result_t<Work>>(outcome));
    }

    // Removes a record. First its chats end, in all windows, and all that runs in its folder.
    using CloseChats = std::function<void(const std::function<void()> &then)>;
    void remove(
        const QString &handle, const QString &folder, const CloseChats &closeChats, const std::function<void()> &work, Outcome *outcome);

private:
    const Workspace workspace_;
    const std::function<Show()> read_;
    QList<std::function<void()>> waiting_; // for the reading
    Errand reading_;
    Errands errands_;
};
