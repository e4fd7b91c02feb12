#pragma once

#include "Records/Workspace.h"
#include "Sessions/Saved/ChatRecord.h"
#include "Sessions/TeamSeat.h"
#include "Tools/CallerContext.h"

class TeamChat;

// What lists show of a chat of a team's.
struct TeamChatInfo {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, title)
    FIELD(QDateTime, created)
    FIELD(QDateTime, updated)
    FIELD(QString, startedBy) // an agent's handle; empty when the user began it
    Q_PROPERTY(bool isMain READ isMain)
    Q_PROPERTY(bool isAgentsOnly READ isAgentsOnly)
public:
    bool isMain() const { return id == "main"; }
    bool isAgentsOnly() const { return !startedBy.isEmpty(); }
    bool operator==(const TeamChatInfo &) const = default;
};

// The chats of a team: they lie in its folder, one main chat that goes with the team, and any number of others. A project's are kept in the
// same way: see `ProjectChats`. All of it reads files: never on the main thread.
namespace TeamChats {

inline constexpr auto mainID = "main", mainTitle = "Main chat", newTitle = "New chat";

// Those that were spoken in, without the main chat, the latest first.
QList<TeamChatInfo> list(const Team &team);
std::optional<TeamChatInfo> mainInfo(const Team &team);

// Opens a chat that is there; nothing for any other. The context is what its agents work with; it has to be able to look up keys.
std::shared_ptr<TeamChat> open(const QString &id, const Team &team, const CallerContext &context);
// Begins one, or the main chat, which may be there already. Nothing is written before the first word.
QString newID();
std::shared_ptr<TeamChat> begin(const Team &team, const CallerContext &context, const QString &id = newID());

// Ends what runs in it first. The main chat can't be deleted.
void remove(const QString &id, const Team &team);

// Who can speak in a team's chats, the lead first.
QList<Participant<Agent>> speakers(const Team &team);
std::optional<Agent> lead(const Team &team);

// The handles that a text mentions, in its order.
QStringList mentions(const QString &text, const QStringList &handles);
// Whom a text speaks to. A team is spoken to through its lead.
struct Addressed {
    QString handle;
    QString team; // its handle, or empty
    bool operator==(const Addressed &) const = default;
};
QList<Addressed> named(const QString &text, const QStringList &members, const QMap<QString, QString> &leads);

// Where a chat and its record lie.
QString folder(const QString &id, const Team &team);
ChatRecord record(const QString &id, const Team &team);
Workspace workspace(const Team &team);

// What a chat knows of itself beside its record: its "chat.json".
struct Kept {
    QString title{};
    QDateTime created = QDateTime::currentDateTimeUtc();
    QDateTime updated = created;
    qint64 count = 0; // of the record's entries
    QMap<QString, qint64> heard{}; // by agent, what the count was after its last reply
    QString startedBy{};
    qint64 agentReplies = 0; // that agents among themselves have drawn
    bool readOutsideContent = false; // by anybody who spoke here
    bool readPrivateContent = false;
};
std::optional<Kept> kept(const QString &folder);
void keep(const Kept &kept, const QString &folder);

}
