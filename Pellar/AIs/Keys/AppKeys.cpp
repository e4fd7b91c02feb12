#include "AIs/Keys/AppKeys.h"

#include "Platform/ThisProgram.h"

static std::shared_ptr<KeyStore> chosen()
{
    if (ThisProgram::facts().identifier == "dev.pellar.app.hostedpilot" || qEnvironmentVariableIsSet("PELLAR_NO_KEYS"))
        return std::make_shared<MemoryKeys>();
    return std::make_shared<KeychainKeys>("com.pellar.app.providers");
}

std::shared_ptr<KeyStore> AppKeys::store()
{
    static const std::shared_ptr<KeyStore> store = chosen();
    return store;
}
