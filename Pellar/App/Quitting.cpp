#include "App/Quitting.h"

#include "AIs/AppKeys.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Preferences.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>

static const char request[] = "PELLAR_RESET";

void Quitting::restart(bool resetting)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(request, resetting ? "1" : "0");
    QProcess program;
    program.setProgram(QCoreApplication::applicationFilePath());
    program.setProcessEnvironment(environment);
    program.startDetached();
    QCoreApplication::exit();
}

std::optional<QByteArray> Quitting::takeRequest()
{
    if (!qEnvironmentVariableIsSet(request))
        return {};
    const QByteArray value = qgetenv(request);
    qunsetenv(request);
    return value;
}

void Quitting::reset()
{
    const std::shared_ptr<KeyStore> keys = AppKeys::store();
    for (const QString &name : keys->names())
        keys->set({}, name);
    const QString data = DataFolder::path(), keyFile = data + "/keys.json";
    if (QFile::exists(keyFile) && !QFile::remove(keyFile))
        throw Failure("The file of the keys couldn't be deleted: " + keyFile + ".");
    if (QFileInfo::exists(data))
        Files::trash(data);
    if (!QDir().mkpath(data))
        throw Failure("The data folder couldn't be made: " + data + ".");
    Preferences::shared().wipe();
}
