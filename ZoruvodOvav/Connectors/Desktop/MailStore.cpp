#include "Connectors/Desktop/MailStore.h"

#include "Connectors/Desktop/DesktopPart.h"
#include "Platform/ThisProgram.h"
#include "Platform/Wait.h"

std::shared_ptr<MailStore> MailStore::open()
{
    const auto make = partOfDesktop<MakeMailStore>("EvolutionMail", "makeMailStore", noMail);
    return std::shared_ptr<MailStore>(make(ThisProgram::cacheFolder() + "/mail", WorkContext::current().stop));
}
