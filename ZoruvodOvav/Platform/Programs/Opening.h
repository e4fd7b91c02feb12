#pragma once

#include <QString>

// Opening files with the program that the desktop has for them.
namespace Opening {

// Whether that would run what is in the file: a program, a script, a launcher. Such a file is only shown in its folder.
bool runs(const QString &file);

}
