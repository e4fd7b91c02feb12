/*
 * Keeps the count and marks in a chat's `chat.json` in step with its record, writing both under
 * the file's `writing` lock. New lines raise the count first and are then appended. An answer that
 * can't be written waits in one store for the whole process, by its chat's place. It goes to the
 * disk with the next `add` or a repeated `addLate`, whichever comes first, and `forget` then ends
 * its journals.
 */
#include "Sessions/Groups/TeamChatFile.h"

#include "Platform/KeepTrying.h"
#include "Platform/Trouble.h"
#include "Sessions/Saved/TurnJournal.h"

using Line = TeamChatFile::Line;

namespace {

// Answers that found no room on the disk, by the places of their chats.
class Unwritten {
public:
    static Unwritten &shared()
    {
        static Unwritten &unwritten = *new Unwritten; // threads may look into it to the very end
        return unwritten;
    }

    // Whether others wait there already.
    bool add(const QList<Line> &lines, const std::shared_ptr<TurnJournal> &journal, const QString &place)
    {
        const std::lock_guard lock(mutex_);
        Answers &answers = all_[place];
        // Read before the new lines go in: the first answer to wait gets false, so `addAnswer`
        // starts the repeated tries; a second one gets true and joins them.
        const bool isAwaited = !answers.lines.isEmpty();
        answers.lines += lines;
        if (journal)
            answers.journals.append(journal);
        return isAwaited;
    }
    QList<Line> lines(const QString &place) const
    {
        const std::lock_guard lock(mutex_);
        return all_.value(place).lines;
    }
    void forget(const QString &place)
    {
        const Answers written = [&] {
            const std::lock_guard lock(mutex_);
            return all_.take(place);
        }();
        for (const std::shared_ptr<TurnJournal> &journal : written.journals)
            journal->end();
    }

private:
    struct Answers {
        QList<Line> lines;
        QList<std::shared_ptr<TurnJournal>> journals;
    };
    mutable std::mutex mutex_;
    QHash<QString, Answers> all_;
};

}

static void takeMarks(TeamChats::Kept &kept, const QList<Line> &lines)
{
    for (const Line &line : lines) {
        kept.readOutsideContent |= line.readOutsideContent;
        kept.readPrivateContent |= line.readPrivateContent;
    }
}

TeamChatFile::TeamChatFile(const QString &id, const Team &team) :
    place(TeamChats::folder(id, team)),
    workspace(TeamChats::workspace(team)), chat_{ChatPlace{.file = SessionFile::at(place + "/chat.json"), .home = team.file},
                                               TeamChats::kept(place).value_or(TeamChats::Kept{
                                                   .title = id == TeamChats::mainID ? TeamChats::mainTitle : TeamChats::newTitle})}
{
}

void TeamChatFile::takeUpNewer(bool isTurn)
{
    const std::optional<TeamChats::Kept> newer = [&] {
        const std::lock_guard lock(chat_.place.file->writing); // what it counts is in the record by then
        return TeamChats::kept(place);
    }();
    // The old count tells whether lines came: 7 known against 9 on the disk gives true, 9 against
    // 9 false, though a changed title is taken up then too.
    if (newer)
        chat_.takeUp(isTurn, [&](TeamChats::Kept &known) { return std::exchange(known, *newer).count != newer->count; });
}

void TeamChatFile::keep(const TeamChats::Kept &kept)
{
    const std::lock_guard lock(chat_.place.file->writing);
    // `remove` trashes the folder under this same lock, so the chat can't go between this check
    // and the write. Memory changes last: if the write fails, it keeps the old values.
    if (chat_.place.isGone())
        throw Failure("This chat was deleted, so nothing more can be said in it.");
    TeamChats::keep(kept, place);
    change([&](TeamChats::Kept &ours) { ours = kept; });
}

void TeamChatFile::keepOn()
{
    try {
        keep(kept());
    } catch (const Failure &) {
    }
}

// Agents hear as many of the latest lines as have come since their last word. So the count is written first: after a kill or on a full disk
// they may hear a line twice, but never miss one.
void TeamChatFile::add(const QList<Line> &lines)
{
    const std::lock_guard lock(chat_.place.file->writing); // nobody deletes the chat, or reads it, meanwhile
    const QList<Line> late = Unwritten::shared().lines(place);
    TeamChats::Kept next = kept();
    takeMarks(next, late);
    // With 10 counted, two late lines and one new reply, the count becomes 13, and so does what
    // its speaker has heard. `lines` mustn't be empty, as its last one is read.
    next.count += late.size() + lines.size();
    next.updated = lines.last().at;
    if (const Line &last = lines.last(); last.kind == Line::Kind::Reply)
        next.heard[last.from] = next.count;
    keep(next);
    record().add(late + lines);
    if (!late.isEmpty())
        Unwritten::shared().forget(place);
}

void TeamChatFile::addAnswer(const QList<Line> &lines, const std::shared_ptr<TurnJournal> &journal)
{
    try {
        add(lines);
    } catch (const Failure &) { // as on a full disk
        // The marks may be in memory only, so the last waiting line carries them, and `takeMarks`
        // sets them again when it is written.
        QList<Line> marked = lines;
        marked.last().readOutsideContent = kept().readOutsideContent;
        marked.last().readPrivateContent = kept().readPrivateContent;
        if (journal)
            journal->conclude(lines.last().text);
        // Holds a copy of the place and not `this`, since the tries may outlast this object.
        const auto write = [place = place] {
            return troubleWith([&] { addLate([&] { return Unwritten::shared().lines(place); }, place); }).isEmpty();
        };
        if (!Unwritten::shared().add(marked, journal, place))
            keepTrying(write);
        throw;
    }
    if (journal)
        journal->end();
}

void TeamChatFile::addLate(const std::function<QList<Line>()> &lines, const QString &place)
{
    const std::shared_ptr<SessionFile> file = SessionFile::at(place + "/chat.json");
    file->turn({}, [&] {
        const std::lock_guard lock(file->writing);
        // Asked for only now, under the lock: lines that `add` has written meanwhile have left the
        // store and aren't added twice.
        const QList<Line> late = lines();
        std::optional<TeamChats::Kept> chat = TeamChats::kept(place);
        if (chat && !late.isEmpty()) {
            chat->count += late.size();
            // Newer lines may have been written already, so the time mustn't go back.
            chat->updated = std::max(chat->updated, late.last().at);
            takeMarks(*chat, late);
            TeamChats::keep(*chat, place);
            ChatRecord{place + "/record"}.add(late);
        }
        Unwritten::shared().forget(place);
    });
}
