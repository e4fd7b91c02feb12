#include "App/ViewCache.h"

#include "Platform/Descriptor.h"
#include "Platform/Files.h"
#include "Platform/ThisProgram.h"
#include "Platform/Trouble.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QtEndian>
#include <fcntl.h>
#include <filesystem>

constexpr int sizeAt = 24; // where a compiled view says how long it is
constexpr std::uintmax_t leastRoom = 20'000'000;
constexpr off_t indexSize = 1'310'728; // of the graphics driver's cache, always

static bool isCutOff(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray head = file.read(sizeAt + sizeof(quint32));
    return head.size() < sizeAt + qsizetype(sizeof(quint32)) || qFromLittleEndian<quint32>(head.constData() + sizeAt) > file.size();
}

static bool hasRoom()
{
    std::error_code error;
    return std::filesystem::space(QFile::encodeName(QDir::homePath()).toStdString(), error).available >= leastRoom;
}

// The driver maps the index into memory: when the disk fills before a block of it is there, the next shader ends the program.
static bool reserveIndex(const QString &cache)
{
    const QString folder = cache + "/mesa_shader_cache";
    QDir().mkpath(folder);
    const Descriptor index(::open(QFile::encodeName(folder + "/index").constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0644));
    return index.isOpen() && ::posix_fallocate(index.number, 0, indexSize) == 0;
}

void ViewCache::heedRoom()
{
    const QString shaders = ThisProgram::cacheFolder() + "/shaders";
    if (hasRoom() && reserveIndex(shaders)) {
        qputenv("MESA_SHADER_CACHE_DIR", QFile::encodeName(shaders));
        return;
    }
    qputenv("QML_DISABLE_DISK_CACHE", "1");
    qputenv("MESA_SHADER_CACHE_DISABLE", "true");
}

// Which build of the program this is.
static QString build()
{
    const QFileInfo program(QCoreApplication::applicationFilePath());
    return program.lastModified().toUTC().toString(Qt::ISODateWithMs) + ' ' + QString::number(program.size());
}

void ViewCache::mend()
{
    QDir views(QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/qmlcache");
    const QString builtBy = views.filePath("build");
    if (Files::textIfReadable(builtBy) != build()) {
        views.removeRecursively();
        troubleWith([&] { // on a full disk the next start begins anew, too
            Files::makeFolder(views.path());
            Files::write(builtBy, build().toUtf8());
        });
    }
    for (const QString &name : views.entryList({"*.qmlc"}, QDir::Files))
        if (isCutOff(views.filePath(name)))
            QFile::remove(views.filePath(name));
}
