#pragma once

#include "Platform/RunningWork.h"
#include "Records/Workspace.h"
#include "Sessions/Saved/SessionFile.h"

#include <QFileInfo>
#include <QScopeGuard>

// Where a saved chat was when somebody took it up.
struct ChatPlace {
    std::shared_ptr<SessionFile> file;
    QString home; // the record or the folder that it goes with
    int removals = file->removals; // before

    bool wasRemoved() const { return file->removals != removals; }
    bool isGone() const { return wasRemoved() || !QFileInfo::exists(home); }
};

// A saved chat in the hands of one object, with what that knows of it. Several may hold the same chat: they take turns, and each turn
// begins from what the file holds then. First comes the file's gate, then the lock on what is known, which is held only for a moment.
template <class Known>
class HeldChat {
public:
    explicit HeldChat(const ChatPlace &place, const Known &known = {}) : place(place), known_(known) { }

    const ChatPlace place;

    // These answer at once, also in the middle of a turn.
    Known known() const
    {
        const std::lock_guard lock(mutex_);
        return known_;
    }
    qint64 revision() const // grows whenever `takeUp` brought something new
    {
        const std::lock_guard lock(mutex_);
        return revision_;
    }

    template <class Change>
    auto change(Change change)
    {
        const std::lock_guard lock(mutex_);
        return change(known_);
    }

    // Runs a turn when those before it have ended. `folder` can't be deleted meanwhile; for `refusal` and `tell` see `SessionFile::turn`.
    template <class Work>
    auto inTurn(const QString &folder, const Workspace &workspace, const QString &refusal, const OnEvent &tell, Work work)
    {
        const auto turn = [&] {
            setIsInTurn(true);
            const auto rest = qScopeGuard([this] { setIsInTurn(false); });
            return work();
        };
        const auto bound = [&] { return Workspaces::within(workspace, turn); };
        return RunningWork::run(folder, [&] { return place.file->turn(refusal, bound, tell); });
    }

    // Takes up what was read from the file, for a turn or between turns. If a turn has begun since, it has done so itself. `take` tells
    // whether there was anything new.
    template <class Take>
    void takeUp(bool isTurn, Take take)
    {
        const std::lock_guard lock(mutex_);
        if (isInTurn_ == isTurn && take(known_))
            ++revision_;
    }

    void abandon() { ++place.file->removals; } // its folder is somebody else's by now: nothing more is written there

private:
    void setIsInTurn(bool isInTurn)
    {
        const std::lock_guard lock(mutex_);
        isInTurn_ = isInTurn;
    }

    mutable std::mutex mutex_; // guards what follows
    Known known_;
    bool isInTurn_ = false;
    qint64 revision_ = 0;
};
