#pragma once

#include <QString>

// Where the program keeps its files: the default workspace is this folder itself, the others lie below it.
namespace DataFolder {

// Found once, at the first call. Not made here: whoever writes into it first makes what it needs.
const QString &path();

// Fails when the folder can't be looked into, as on a disk that isn't connected, or when another user made it: all would seem to be gone.
void check(const QString &folder = path());

// Moves what older versions kept elsewhere in such a folder.
void takeOver(const QString &folder);

// Whether it is the folder that a tool without an identity or a setting of its own uses.
bool isUsual();

}
