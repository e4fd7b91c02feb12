#include "Web/SystemAuthorities.h"

#include <QDir>
#include <QLibrary>
#include <dlfcn.h>

// The engine looks for authorities in all modules that NSS has loaded in this process. It opens the same store, which it then finds open.
static void join()
{
    QLibrary nss("libnss3.so");
    const auto open = reinterpret_cast<int (*)(const char *store)>(nss.resolve("NSS_InitReadWrite"));
    const auto load = reinterpret_cast<void *(*)(char *module, void *parent, int isRecursive)>(nss.resolve("SECMOD_LoadUserModule"));
    Dl_info place{};
    if (!open || !load || !dladdr(reinterpret_cast<void *>(open), &place))
        return;
    const QString store = QDir::homePath() + "/.pki/nssdb";
    QDir().mkpath(store);
    if (open(("sql:" + store).toUtf8().constData()) != 0)
        return;
    QByteArray module =
        "name=\"System Authorities\" library=\"" + QFileInfo(place.dli_fname).path().toUtf8() + "/pkcs11/p11-kit-trust.so\"";
    load(module.data(), nullptr, false);
}

void SystemAuthorities::handToEngine()
{
    static const bool isDone = (join(), true);
    Q_UNUSED(isDone)
}
