#pragma once

#include <QString>

// Who the running program is. Its main function says so before anything else; tests and tools say nothing.
namespace ThisProgram {

struct Facts {
    QString identifier; // "com.pellar.app"; empty for tests and tools
    QString version;
    QString build;
    bool hasOwnData = false; // a data folder by its identifier; otherwise it shares that of all tools
};

void set(const Facts &facts);
const Facts &facts();

// What its own folders are called, beside those of other programs.
QString folderName();

// Where it keeps what it can make anew. Not made here.
QString cacheFolder();

// A folder of the user's own for files that don't outlast their use, readable by nobody else.
QString privateFolder();

// Where web pages keep cookies and what else they keep. Not made here.
QString webFolder();

// A file or folder that comes with the program: "config/instructions.md".
QString resource(const QString &name);

// The last step of a main function, in place of its return: kills the child programs and ends the process at once. Work may still run
// on other threads then, and must not find the static values destroyed.
[[noreturn]] void end(int status);

}
