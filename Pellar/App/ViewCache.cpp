#include "App/ViewCache.h"

#include <QDir>
#include <QStandardPaths>
#include <QtEndian>
#include <filesystem>

constexpr int sizeAt = 24; // where a compiled view says how long it is
constexpr std::uintmax_t leastRoom = 20'000'000;

static bool isCutOff(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray head = file.read(sizeAt + sizeof(quint32));
    return head.size() < sizeAt + qsizetype(sizeof(quint32)) || qFromLittleEndian<quint32>(head.constData() + sizeAt) > file.size();
}

void ViewCache::heedRoom()
{
    std::error_code error;
    if (std::filesystem::space(QFile::encodeName(QDir::homePath()).toStdString(), error).available >= leastRoom)
        return;
    qputenv("QML_DISABLE_DISK_CACHE", "1");
    qputenv("MESA_SHADER_CACHE_DISABLE", "true");
}

void ViewCache::mend()
{
    const QDir views(QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/qmlcache");
    for (const QString &name : views.entryList({"*.qmlc"}, QDir::Files))
        if (isCutOff(views.filePath(name)))
            QFile::remove(views.filePath(name));
}
