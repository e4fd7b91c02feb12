#pragma once

#include "Formats/Attachment.h"
#include "Records/Skill.h"
#include "Sessions/Saved/ChatRecord.h"

// What the harness itself writes into a chat for the model to read, and how the user's own words are told from it again.
namespace HarnessWords {

// Before a prompt: how long the user was away, what another session of the agent's reports, and the instructions that a skill brings.
QString timePassed(const QDateTime &now, const QDateTime &since);
QString report(const ChatRecord::Entry &report);
QString loadedByHook(const Skill &skill, bool isBeforeSummary = false);
QString ranByUser(const Skill &skill, bool isNew);
QString ranByUser(const QString &command, const QString &instructions);

// A prompt that an agent wrote. Nothing in it passes for what the harness adds, which the agent would work by and the user wouldn't see.
QString ofAgent(const QString &prompt);

// A prompt as the user typed it.
QString typed(const QString &prompt);
// One that the harness sent on its own.
bool isOwn(const QString &prompt);

// What agents are told was said in a group chat. `more` earlier lines aren't shown.
QString groupChat(const QList<ChatRecord::Entry> &lines, qint64 more, bool isOfProject);

// The end of a group chat's message that files came with, and what such a message was.
QString attached(const QList<Attachment> &attachments);
struct Message {
    QString text;
    QStringList files;
};
Message withoutFiles(const QString &message);

}
