#pragma once

#include "Platform/Programs/ChildProgram.h"

// The part of the disk that a command line reaches which nobody allowed. All else of the user's isn't there for it, and neither are the
// network and other programs. All paths are absolute, with every link in them followed.
struct Sandbox {
    enum class Access { None, Reading, Writing };
    QMap<QString, Access> places{}; // with all below them, unless that is named itself
    QMap<QString, QString> links{}; // outside of them, by where they lie: what each leads to
    QStringList named{}; // what the line itself names, and perhaps more
    QStringList replaced{}; // of that, the files that it may write over

    // A shell that runs the line in the folder. The user's login files and variables change nothing of what the line does. Where the
    // system lets nobody make a sandbox, it runs without one.
    ProgramCommand command(const QString &line, const QString &folder) const;

    bool operator==(const Sandbox &) const = default;
};
