#pragma once

#include "Platform/Programs/Shell.h"

// Programs in Python that agents make, with nothing to install: their sources are packed into one file, which runs wherever it is copied.
namespace PythonBuild {

// Where the packed program lies in a creation's folder.
QString program(const QString &name);

// The command line that looks through a folder of sources, and packs them when the program has a name.
QString line(const QString &sources, const QString &name);

// Runs a line in a creation's folder. What Python compiles stays out of the sources.
ShellResult run(const QString &line, const QString &folder);

}
