#pragma once

#include <QUrl>

// Opening files with the program that the desktop has for them.
namespace Opening {

// Whether that would run what is in the file: a program, a script, a launcher. Such a file is only shown in its folder.
bool runs(const QString &file);

// Why nothing would open a page, a letter or a file: a sentence; empty when the desktop has a program for it. Asks the desktop, which takes
// a moment: never on the main thread.
QString trouble(const QUrl &address);
}
