#include "Sessions/SessionFile.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QHash>

const Bound<SessionFile::Entered> SessionFile::inside;

std::shared_ptr<SessionFile> SessionFile::at(const QString &path)
{
    const QString place = Files::resolved(path);
    static std::mutex mutex;
    static QHash<QString, std::weak_ptr<SessionFile>> files;
    const std::lock_guard lock(mutex);
    files.removeIf([](const auto &file) { return file.value().expired(); });
    std::shared_ptr<SessionFile> file = files.value(place).lock();
    if (!file)
        files.insert(place, file = std::make_shared<SessionFile>());
    return file;
}

void SessionFile::refuseInside(const QString &refusal) const
{
    if (around().contains(this))
        throw Failure(refusal);
}
