#include "Creations/BuiltFiles.h"

#include "Platform/AgentWork.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Trouble.h"

#include <QCryptographicHash>
#include <QDirIterator>

static constexpr qint64 mostHashed = 50'000'000; // bytes; of a larger file it is enough when and how much was written

// It lies where snapshots are kept, which agents leave alone.
static QString record(const Creation &creation)
{
    return creation.folder + "/.git/built.json";
}

static QByteArray fingerprint(const QString &path)
{
    const QFileInfo file(path);
    if (file.size() > mostHashed)
        return QByteArray::number(file.size()) + ' ' + QByteArray::number(file.lastModified().toMSecsSinceEpoch());
    QByteArray contents;
    return troubleWith([&] { contents = Files::existing(path); }).isEmpty()
        ? QCryptographicHash::hash(contents, QCryptographicHash::Sha1).toHex()
        : QByteArray();
}

BuiltFiles::Contents BuiltFiles::contents(const QStringList &paths, const Creation &creation)
{
    Contents contents;
    for (const QString &path : paths) {
        const QFileInfo there(creation.folder + '/' + path);
        if (there.isFile())
            contents[path] = fingerprint(there.filePath());
        QDirIterator files(there.filePath(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (there.isDir() && files.hasNext())
            if (const QString file = files.next(), name = StageChecks::name(file, creation.folder); !name.startsWith(".git/"))
                contents[name] = fingerprint(file);
    }
    return contents;
}

static std::optional<Json> built(const Creation &creation)
{
    return JsonText::read(Files::textIfReadable(record(creation)).value_or("").toUtf8());
}

QStringList BuiltFiles::changedByHand(const Contents &now, const Creation &creation)
{
    const std::optional<Json> built = ::built(creation);
    QStringList changed;
    if (!built) { // nothing was built yet, or before this was noted
        if (!creation.finished.isEmpty())
            changed = Git::changedFiles(creation.folder);
        changed.removeIf([&](const QString &name) { return !now.contains(name); });
        return changed;
    }
    for (const auto &[name, print] : now.asKeyValueRange())
        if (const std::optional<QString> made = JsonObject::text(*built, name.toUtf8().constData());
            made && *made != QString::fromLatin1(print))
            changed.append(name);
    return changed;
}

void BuiltFiles::note(const Contents &before, const Contents &now, const Creation &creation)
{
    Json built = ::built(creation).value_or(Json::object());
    for (const auto &[name, print] : now.asKeyValueRange())
        if (before.value(name) != print) {
            if (!before.contains(name) || JsonObject::text(built, name.toUtf8().constData()) == QString::fromLatin1(before[name]))
                AgentWork::sign(creation.folder + '/' + name);
            built[name.toStdString()] = print.toStdString();
        }
    if (Git::isRepository(creation.folder))
        troubleWith([&] { Files::write(record(creation), JsonText::pretty(built)); }); // without it, more save points are made
}
