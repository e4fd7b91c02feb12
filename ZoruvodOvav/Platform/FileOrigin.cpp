#include "Platform/FileOrigin.h"

#include <QFile>
#include <sys/xattr.h>

static constexpr auto name = "user.xdg.origin.url";

QString FileOrigin::of(const QString &path)
{
    char origin[4096];
    const ssize_t size = ::getxattr(QFile::encodeName(path).constData(), name, origin, sizeof origin);
    return size > 0 ? QString::fromUtf8(origin, size).simplified() : "";
}

void FileOrigin::copy(const QString &from, const QString &to)
{
    if (const QByteArray origin = of(from).toUtf8(); !origin.isEmpty())
        ::setxattr(QFile::encodeName(to).constData(), name, origin.constData(), origin.size(), 0);
}
