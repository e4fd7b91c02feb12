#include "Creations/Kinds/Shared/PythonBuild.h"

using namespace std::chrono_literals;

QString PythonBuild::program(const QString &name)
{
    return ".build/release/" + name;
}

QString PythonBuild::line(const QString &sources, const QString &name)
{
    const QString compile = "python3 -m compileall -q -f " + sources; // all of them: Python goes by the second in which a file was changed
    return name.isEmpty()
        ? compile
        : compile + " && mkdir -p .build/release && python3 -m zipapp " + sources + " -p /usr/bin/python3 -o " + program(name);
}

ShellResult PythonBuild::run(const QString &line, const QString &folder)
{
    return Shell::run(line, folder, 15min, 400'000, {{"PYTHONPYCACHEPREFIX", folder + "/.build/cache"}});
}
