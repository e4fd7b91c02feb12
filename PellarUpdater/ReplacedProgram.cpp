#include "PellarUpdater/ReplacedProgram.h"

#include "PellarUpdater/InstallLock.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "PellarUpdater/UpdateStateDirectory.h"
#include "Platform/Files.h"

#include <QFileInfo>
#include <sys/auxv.h>

// /proc/self/exe follows the running program to where it is moved, even before this function is reached.
static bool isElsewhere(const QString &path)
{
    const QString running = QFile::symLinkTarget("/proc/self/exe");
    return running != path && Files::stamp("/proc/self/exe") != Files::stamp(path);
}

void ReplacedProgram::giveWay(char **words)
{
    const QFileInfo file(QFile::decodeName(reinterpret_cast<const char *>(::getauxval(AT_EXECFN))));
    const QString there = file.canonicalFilePath(),
                  path = there.isEmpty() ? file.absoluteFilePath() : there; // for a moment there may be none
    const std::optional<AppBundle> app = AppBundle::around(path);
    if (!app || UpdatePolicy::current().feed.isEmpty())
        return;
    if (InstallLock::waitFor(UpdateStateDirectory::of(*app).installLock()) || isElsewhere(path))
        ::execv(QFile::encodeName(path).constData(), words);
}
