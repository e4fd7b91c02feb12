#include "PellarUpdater/InstallLock.h"

#include "Platform/Wait.h"

#include <QFile>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>

using namespace std::chrono_literals;

InstallLock::InstallLock(const QString &file) : file_(::open(QFile::encodeName(file).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
{
    // A program that starts looks at it for a moment.
    for (int look = 0; file_.isOpen() && ::flock(file_.number, LOCK_EX | LOCK_NB) < 0; ++look) {
        if (look == 10)
            file_.close();
        else
            sleepFor(20ms);
    }
}

bool InstallLock::waitFor(const QString &file)
{
    const Descriptor lock(::open(QFile::encodeName(file).constData(), O_RDONLY | O_CLOEXEC));
    if (!lock.isOpen() || ::flock(lock.number, LOCK_SH | LOCK_NB) == 0 || errno != EWOULDBLOCK)
        return false;
    while (::flock(lock.number, LOCK_SH) < 0 && errno == EINTR) { }
    return true;
}
