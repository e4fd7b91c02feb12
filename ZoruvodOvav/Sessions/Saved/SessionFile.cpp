#include "Sessions/Saved/SessionFile.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QHash>

const Bound<SessionFile::Entered> SessionFile::inside;
std::mutex SessionFile::Wait::mutex;
QList<const SessionFile::Wait *> SessionFile::Wait::all;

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

SessionFile::Wait::Wait(const SessionFile &wanted, const QString &refusal) : wanted_(&wanted)
{
    const std::lock_guard lock(mutex);
    Entered before{wanted_}; // all whose turns have to end first
    for (qsizetype at = 0; at < before.size(); ++at) {
        if (around_.contains(before[at]))
            throw Failure(refusal);
        for (const Wait *other : all)
            if (other->around_.contains(before[at]) && !before.contains(other->wanted_))
                before.append(other->wanted_);
    }
    all.append(this);
}

void SessionFile::Wait::end()
{
    const std::lock_guard lock(mutex);
    all.removeOne(this);
}
