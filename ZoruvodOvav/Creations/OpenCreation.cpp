#include "Creations/OpenCreation.h"

#include "Creations/StagePrograms.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/MainThread.h"

#include <QDesktopServices>
#include <QUrl>

static void openInBrowser(const Service &service)
{
    const QUrl address("http://localhost:" + QString::number(QUrl(service.address).port(80)) + '/');
    if (!MainThread::get([address] { return QDesktopServices::openUrl(address); }))
        throw Failure("Couldn't open it.");
}

std::optional<Service> Creations::open(const Creation &creation, bool onNetwork)
{
    const Blueprint blueprint = Blueprints::named(creation.blueprint).value_or(Blueprint());
    if (!blueprint.run.isEmpty() || !blueprint.serve.isEmpty()) {
        const Service service = blueprint.run.isEmpty() ? Services::preview(creation, onNetwork) : Services::program(creation);
        openInBrowser(service);
        return service;
    }
    if (blueprint.open.isEmpty())
        throw Failure("The " + creation.blueprint + " blueprint doesn't say how to open what it makes; its files are in " +
            PathPattern::abbreviated(creation.folder) + ".");
    if (const std::optional<QString> problem = StageChecks::run(blueprint.open, creation.folder))
        throw Failure("Couldn't open it" + (problem->isEmpty() ? "." : ": " + *problem));
    return {};
}
