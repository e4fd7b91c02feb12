#include "AIs/Keys/AppKeys.h"

#include "Platform/ThisProgram.h"

static std::shared_ptr<KeyStore> chosen(const QString &service)
{
    if (ThisProgram::facts().identifier == "dev.pellar.app.hostedpilot" || qEnvironmentVariableIsSet("PELLAR_NO_KEYS"))
        return std::make_shared<MemoryKeys>();
    return std::make_shared<KeychainKeys>(service);
}

std::shared_ptr<KeyStore> AppKeys::store()
{
    static const std::shared_ptr<KeyStore> store = chosen("com.pellar.app.providers");
    return store;
}

Keys AppKeys::ofServers(const Workspace &workspace)
{
    static std::mutex mutex;
    static QHash<QString, std::shared_ptr<KeyStore>> stores;
    const std::lock_guard lock(mutex);
    std::shared_ptr<KeyStore> &store = stores[workspace.handle];
    if (!store)
        store = chosen("com.pellar.app.servers." + workspace.handle);
    return {{store}};
}
