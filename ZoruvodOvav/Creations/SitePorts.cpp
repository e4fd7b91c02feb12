#include "Creations/SitePorts.h"

#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Trouble.h"

#include <QFileInfo>
#include <algorithm>
#include <mutex>

static std::mutex mutex; // guards the file

static QString file()
{
    return DataFolder::path() + "/ports.json";
}

// The folders by their ports.
static QMap<QString, QString> known()
{
    return JsonObject::table(JsonText::read(Files::read(file()).value_or("")).value_or(Json())).value_or(QMap<QString, QString>());
}

// Without the file, any port will do.
static QMap<QString, QString> knownIfReadable()
{
    QMap<QString, QString> folders;
    troubleWith([&] {
        const std::lock_guard lock(mutex);
        folders = known();
    });
    return folders;
}

QString SitePorts::folderAt(int port)
{
    return knownIfReadable().value(QString::number(port));
}

QList<int> SitePorts::choices(const QString &folder, int first, int count)
{
    const QMap<QString, QString> folders = knownIfReadable();
    enum { Own, New, Left, Others };
    QList<std::pair<int, int>> ports;
    for (int port = first; port < first + count; ++port) {
        const QString owner = folders.value(QString::number(port));
        ports.append({owner == folder ? Own : owner.isEmpty() ? New : QFileInfo::exists(owner) ? Others : Left, port});
    }
    std::ranges::sort(ports);
    QList<int> choices;
    for (const auto &[rank, port] : ports)
        choices.append(port);
    return choices;
}

void SitePorts::note(int port, const QString &folder)
{
    troubleWith([&] { // the site runs all the same
        const std::lock_guard lock(mutex);
        QMap<QString, QString> folders = known();
        if (std::exchange(folders[QString::number(port)], folder) == folder)
            return;
        Files::makeFolder(DataFolder::path());
        Files::write(file(), JsonText::pretty(JsonObject::of(folders)));
    });
}
