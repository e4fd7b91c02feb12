#include "Settings/Quitting.h"

#include "AIs/Keys/AppKeys.h"
#include "Account/CloudKeychain.h"
#include "Connectors/MCP/MCP.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Preferences.h"
#include "Platform/ThisProgram.h"
#include "Platform/Wording.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>

static const char request[] = "PELLAR_RESET";

void Quitting::restart(bool resetting)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(request, resetting ? "1" : "0");
    QProcess program;
    program.setProgram(QCoreApplication::applicationFilePath());
    program.setProcessEnvironment(environment);
    if (!program.startDetached())
        throw Failure("Pellar couldn't be started again: " + program.errorString() + '.');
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

static void forget(KeyStore &keys)
{
    try {
        for (const QString &name : keys.names())
            keys.set({}, name);
    } catch (const NoKeyring &) {
        // Then it holds no keys.
    }
}

static void forgetSignIn()
{
    const std::shared_ptr<CloudKeychain> keychain = CloudKeychain::ofThisProgram();
    try {
        keychain->replace({});
    } catch (const CloudFailure &) {
        if (!keychain->isMissing())
            throw Failure("The " KEY_KEEPER " didn't let go of the sign-in to Pellar Cloud.");
    }
}

void Quitting::reset()
{
    forget(*AppKeys::store());
    forgetSignIn();
    const QString data = DataFolder::path(), keyFile = data + "/keys.json";
    for (const Workspace &workspace : Workspaces::discover(data))
        MCP::forgetSecrets(workspace);
    if (QFile::exists(keyFile) && !QFile::remove(keyFile))
        throw Failure("The file of the keys couldn't be deleted: " + keyFile + ".");
    if (QFileInfo::exists(data))
        Files::trash(data);
    if (!QDir().mkpath(data))
        throw Failure("The data folder couldn't be made: " + data + ".");
    Preferences::shared().wipe();
    // What can't be deleted of these hurts nobody.
    for (const QString &kept : {ThisProgram::webFolder(), QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/QtWebEngine"})
        QDir(kept).removeRecursively(); // cookies and what else pages have kept
    for (const char *pictures : {"/PageShots", "/Previews"})
        QDir(ThisProgram::cacheFolder() + pictures).removeRecursively();
}
