#pragma once

#include "Sessions/Groups/TeamChats.h"
#include "Sessions/Saved/HeldChat.h"
#include "Sessions/Turns/Undertaking.h"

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
    TeamChats::Kept kept() const { return chat_.known(); }
    qint64 revision() const { return chat_.revision(); } // grows whenever `takeUpNewer` brought something new

    // Runs a turn from what the chat holds when those before it have ended.
    template <class Work>
    auto inTurn(const OnEvent &tell, Work work)
    {
        static const QString refusal = "This chat is waiting for your answer, so nothing else can be said in it now. Say it in your reply.";
        return chat_.inTurn(place, workspace, refusal, tell, [&] {
            takeUpNewer(true);
            return Undertaking::within(tell, work);
        });
    }
    void takeUpNewer(bool isTurn);
    void abandon() { chat_.abandon(); }

    // What the chat has come to know without a new line. It is written with the next one, or with `keepOn`.
    template <class Change>
    void change(Change change)
    {
        chat_.change(change);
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
    void keep(const TeamChats::Kept &kept);

    HeldChat<TeamChats::Kept> chat_;
};
