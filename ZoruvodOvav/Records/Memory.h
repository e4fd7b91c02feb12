#pragma once

#include "Records/Agent.h"
#include "Records/Project.h"

// What agents remember between sessions: a folder of files for each agent, one for the plain sessions of a workspace and one for each
// project, which they write with their ordinary file tools. `MEMORY.md` is its index, `LOG.md` a log with one line for each event.
namespace Memory {

inline constexpr auto indexName = "MEMORY.md";
inline constexpr auto logName = "LOG.md";

struct File {
    QString name; // below the folder
    QString firstLine; // its beginning
    bool operator==(const File &) const = default;
};
// The first 50 by name, without the index and the log.
QList<File> files(const QString &folder);

// Whether a path names something in a memory folder of any workspace. `root` is the data folder.
bool holds(const QString &path, const QString &root);

// What a session's instructions say of a memory. Makes the folder.
QString section(const Agent &agent, const QString &folder);
QString section(const Project &project);

// Lets a session read and write the folder without asking.
QStringList allowRules(const QString &folder);

}
