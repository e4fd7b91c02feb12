#include "Browser/BrowserProfiles.h"

#include "Browser/Lists/UUIDText.h"
#include "Platform/Preferences.h"
#include "Platform/Task.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <QStandardPaths>

static const char key[] = "browserProfiles";

QString BrowserProfiles::name(const QString &workspace)
{
    QVariantMap names = Preferences::shared().value(key).toMap();
    if (const QString name = UUIDText::read(names[workspace].toString()); !name.isEmpty())
        return name;
    const QString name = UUIDText::made();
    names[workspace] = name;
    Preferences::shared().set(key, names);
    return name;
}

void BrowserProfiles::makeFolder(const QString &name)
{
    const QString all = ThisProgram::webFolder();
    QDir().mkpath(all + '/' + name);
    for (const QString &folder : {all, all + '/' + name})
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void BrowserProfiles::remove(const QString &workspace)
{
    QVariantMap names = Preferences::shared().value(key).toMap();
    if (!names.contains(workspace))
        return;
    const QString name = UUIDText::read(names.take(workspace).toString());
    Preferences::shared().set(key, names);
    if (name.isEmpty())
        return;
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/QtWebEngine/";
    std::thread([folders = QStringList{ThisProgram::webFolder() + '/' + name, cache + name}] {
        for (const QString &folder : folders)
            QDir(folder).removeRecursively();
    }).detach();
}
