#pragma once

#include "Records/Agent.h"
#include "Sessions/Saved/ChatRecord.h"
#include "Sessions/Saved/Compaction.h"
#include "Sessions/Saved/SessionInfo.h"
#include "Tools/OutsideContent.h"

struct SavedSession;

// What makes a session the one chat that an agent carries on for as long as it works with the user, or its seat in a group chat.
struct MainChat {
    QString folder; // the chat's own
    std::optional<QString> inbox; // where the agent's other sessions leave reports; a seat has none
    QString unreadable; // the name under which a file was kept that no chat could be read from; mostly empty

    // Adds to all that was ever said here. Gives what couldn't be written: the next turn tries again.
    [[nodiscard]] QList<ChatRecord::Entry> record(QList<ChatRecord::Entry> entries) const;
    QList<ChatRecord::Entry> reports() const;
    // Takes out the first reports, which the chat holds by now. False when they are still there.
    bool clearInbox(qsizetype count) const;
    // What gives way to a summary: nothing while the chat is short, or has only one turn.
    static std::optional<Compaction::Mark> foldPoint(const SavedSession &chat);
};

namespace MainChats {

inline constexpr auto id = "main"; // of every such session
inline constexpr auto title = "Main chat";
inline constexpr qint64 foldAt = 150'000; // tokens
inline constexpr qint64 keep = 50'000; // tokens that stay word for word
inline constexpr std::chrono::seconds gap = std::chrono::hours(1); // of silence, after which the agent is told the time

// Where an agent's main chat lies: "chat" beside its record.
QString folder(const Agent &agent);
ChatRecord record(const Agent &agent);
// Nothing when there is none yet, or it can't be read.
std::optional<SessionInfo> info(const Agent &agent);

// Where the agent's other sessions leave reports for it.
QString inbox(const Agent &agent);
// Leaves a report, which the agent reads with the user's next prompt; what the session has read that leaves it counts as read then.
void report(const QString &text, const QString &from, const OutsideContent &read, const Agent &agent);

// What a chat was about, for another model, which can't read the old one's history. `isWhole` is false when nobody can any more.
struct CarriedOver {
    QString text;
    bool isWhole = true;
};
CarriedOver carriedOver(const SavedSession &saved, const Model &model);

}
