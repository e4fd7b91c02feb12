#include "Platform/AgentWork.h"

#include "Platform/Files.h"

#include <QDirIterator>
#include <QFile>
#include <sys/xattr.h>

// It holds the file's stamp. So a copy that the user made is the user's, whatever was copied with it.
static constexpr auto name = "user.agent.signature";

bool AgentWork::isSigned(const QString &path)
{
    char value[100];
    const ssize_t size = ::getxattr(QFile::encodeName(path).constData(), name, value, sizeof value);
    const std::optional<Files::Stamp> stamp = size > 0 ? Files::stamp(path) : std::nullopt;
    return stamp && QByteArray::fromRawData(value, size) == stamp->text();
}

void AgentWork::sign(const QString &path)
{
    if (const std::optional<Files::Stamp> stamp = Files::stamp(path)) {
        const QByteArray value = stamp->text();
        ::setxattr(QFile::encodeName(path).constData(), name, value.constData(), value.size(), 0);
    }
}

void AgentWork::signAll(const QString &folder)
{
    QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext())
        sign(files.next());
}

void AgentWork::write(const QString &path, const std::function<void()> &write)
{
    const bool isOwn = !QFile::exists(path) || isSigned(path);
    write();
    if (isOwn)
        sign(path);
}
