#include "App/ShaderCache.h"

#include "Platform/Descriptor.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <fcntl.h>
#include <filesystem>

constexpr std::uintmax_t leastRoom = 20'000'000;
constexpr off_t indexSize = 1'310'728; // always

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

void ShaderCache::heedRoom()
{
    const QString shaders = ThisProgram::cacheFolder() + "/shaders";
    if (hasRoom() && reserveIndex(shaders))
        qputenv("MESA_SHADER_CACHE_DIR", QFile::encodeName(shaders));
    else
        qputenv("MESA_SHADER_CACHE_DISABLE", "true");
}
