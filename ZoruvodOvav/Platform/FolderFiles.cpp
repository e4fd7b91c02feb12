#include "Platform/FolderFiles.h"

#include <QFile>
#include <algorithm>
#include <dirent.h>
#include <memory>
#include <sys/stat.h>

QList<Files::InFolder> Files::ending(const QString &end, const QString &folder)
{
    const QByteArray wanted = QFile::encodeName(end);
    const std::unique_ptr<DIR, decltype([](DIR *open) { ::closedir(open); })> open(::opendir(QFile::encodeName(folder).constData()));
    QList<InFolder> files;
    while (const dirent *entry = open ? ::readdir(open.get()) : nullptr) {
        struct stat facts;
        if (QByteArrayView(entry->d_name).endsWith(wanted) && ::fstatat(::dirfd(open.get()), entry->d_name, &facts, 0) == 0 &&
            S_ISREG(facts.st_mode))
            files.append({QFile::decodeName(entry->d_name), stampOf(facts)});
    }
    std::ranges::sort(files, {}, &InFolder::name);
    return files;
}

Files::Stamp Files::stampOf(const struct stat &facts)
{
    return {.device = facts.st_dev,
        .inode = facts.st_ino,
        .size = facts.st_size,
        .modified = qint64(facts.st_mtim.tv_sec) * 1'000'000'000 + facts.st_mtim.tv_nsec};
}
