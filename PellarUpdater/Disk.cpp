#include "PellarUpdater/Disk.h"

#include "Platform/Descriptor.h"
#include "Platform/Failure.h"

#include <QFile>
#include <cerrno>
#include <cstring>
#include <fcntl.h>

static void with(const QString &path, int (*write)(int))
{
    const Descriptor place(::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC));
    if (!place.isOpen() || write(place.number) < 0)
        throw Failure(QString("The disk couldn't keep it: %1.").arg(QString::fromLocal8Bit(std::strerror(errno))));
}

void Disk::sync(const QString &path)
{
    with(path, ::syncfs);
}

void Disk::syncFolder(const QString &folder)
{
    with(folder, ::fsync);
}
