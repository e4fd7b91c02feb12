#pragma once

#include "Platform/RunningWork.h"
#include "Sessions/Groups/TeamChats.h"
#include "Sessions/Saved/SessionFile.h"

#include <QFileInfo>
#include <QScopeGuard>

class TurnJournal;

// What a group's chat has on the disk, and the gate before it: who speaks there has the chat for the time of a turn. Each `TeamChat` has
// one; several may stand on the same files.
class TeamChatFile {
public:
    using Line = ChatRecord::Entry;

    TeamChatFile(const QString &id, const Team &team);

    const QString place;
    const Workspace workspace;

    // These answer at once, also in the middle of a turn.
    TeamChats::Kept kept() const;
    qint64 revision() const; // grows whenever `takeUpNewer` brought something new

    // Runs a turn from what the chat holds when those before it have ended.
    template <class Work>
    auto inTurn(const OnEvent &tell, Work work)
    {
        const auto turn = [&] {
            setIsInTurn(true);
            const auto rest = qScopeGuard([&] { setIsInTurn(false); });
            takeUpNewer(true);
            return work();
        };
        static const QString refusal = "This chat is waiting for your answer, so nothing else can be said in it now. Say it in your reply.";
        return RunningWork::run(place, [&] {
            return file_->turn(
                refusal, [&] { return Workspaces::within(workspace, turn); }, tell);
        });
    }
    void takeUpNewer(bool isTurn);
    void abandon() { ++file_->removals; } // nothing more is written

    // What the chat has come to know without a new line. It is written with the next one, or with `keepOn`.
    template <class Change>
    void change(Change change)
    {
        const std::lock_guard lock(mutex_);
        change(kept_);
    }
    void keepOn();

    ChatRecord record() const { return {place + "/record"}; }
    void add(const QList<Line> &lines);
    // What an agent has answered. Where there is no room for it now, this fails, and it is written as soon as there is: before anything
    // else that is said here. Until then its journal stays.
    void addAnswer(const QList<Line> &lines, const std::shared_ptr<TurnJournal> &journal);

    // Adds what was said earlier to the chat of a folder, unless that was deleted. Agents hear it with all that came since their last word.
    static void addLate(const std::function<QList<Line>()> &lines, const QString &place);

private:
    void setIsInTurn(bool isInTurn);
    void keep(const TeamChats::Kept &kept);

    const QString team_; // its record
    const std::shared_ptr<SessionFile> file_;
    const int removals_; // of the chat before this object was made

    mutable std::mutex mutex_; // guards what follows; held only for a moment
    TeamChats::Kept kept_;
    bool isInTurn_ = false;
    qint64 revision_ = 0;
};
