#pragma once

#include "Tools/ToolContext.h"
#include "Tools/ToolInput.h"
#include "Tools/ToolOutput.h"

// What tools share that work on files.
namespace FileTool {

// The member "path" in one line, for people. Never fails.
QString summary(const ToolInput &input);

// The place that a call names, as the disk spells it. Names with accents come in two forms that look the same: those from other systems
// often have the accent as a character of its own, which no model writes.
QString place(const QString &named, const QString &folder);
// The file that the member "path" names; a relative one lies in the session's folder.
QString path(const ToolInput &input, const ToolContext &context);
// The same once the call may run. Ends it when the path leads to another place by now than the one that was judged.
QString judgedPath(const ToolInput &input, const ToolContext &context);

// The file's text, to the letter: a byte-order mark is its first letter, and line ends stay as they are. Nothing when there is no
// such file. Fails for a folder, for what isn't UTF-8 and for more than 10 MB.
std::optional<QString> text(const QString &path);
QString existingText(const QString &path); // fails when there is no such file

// Fails for a path in a knowledge bundle, which has tools of its own for its changes.
void leaveBundlesAlone(const QString &path);

// Works on a file from reading to writing while no other call does.
ToolOutput alone(const std::function<ToolOutput()> &work);

// Puts a whole new file in the old one's place, and makes the folders that it needs. Gives the copy that is kept of the old one when the
// user, or another program, has written it.
std::optional<KeptVersion> write(const QByteArray &contents, const QString &path, const ToolContext &context);

// What a tool asks for that works on one path. `tool` is "Read" or "Edit".
PermissionRequest request(const QString &tool, const QString &path, const QString &question, const std::optional<QString> &preview = {});
// The same for one that reads the file which its call names.
PermissionRequest requestToRead(const ToolInput &input, const ToolContext &context);
}
