#pragma once

#include "Platform/Programs/ShellSyntax.h"

#include <QStringList>

// The files that a command deletes or throws the changes of away, where no word of it names them: `find` and `git` tell. `words` begins
// with the program's name, `folder` is where it runs. Nothing for all other commands.
QStringList deletedByPrograms(const QList<ShellWord> &words, const QString &folder);
