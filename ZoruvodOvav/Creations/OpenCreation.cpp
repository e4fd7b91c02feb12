/*
 * Opens what a creation made in the way its blueprint asks for. A program or a preview is started
 * as a service and its page opened; otherwise the blueprint's open command is followed, either by
 * the desktop for a plain "open" of one file or by StageChecks::run. What goes wrong is thrown as
 * a Failure.
 */
#include "Creations/OpenCreation.h"

#include "Creations/StagePrograms.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/MainThread.h"
#include "Platform/Programs/Opening.h"
#include "Records/StageCheck.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

// With the program that the desktop has for it.
static void openAddress(const QUrl &address)
{
    if (!MainThread::get([address] { return QDesktopServices::openUrl(address); }))
        throw Failure("Couldn't open it.");
    // Even when openUrl says yes, that only means the request was passed on, so trouble is asked
    // for separately.
    if (const QString trouble = Opening::trouble(address); !trouble.isEmpty())
        throw Failure("Couldn't open it. " + trouble);
}

// The file that "open NOTES.pdf" names; nothing for any other command.
static std::optional<QString> namedFile(const QString &command)
{
    const QStringList words = command.split(' ', Qt::SkipEmptyParts);
    // Exactly two words: "open My Notes.pdf" has three and is run as a command instead.
    return words.size() == 2 && words[0] == "open" && StageChecks::isInside(words[1]) ? std::optional(words[1]) : std::nullopt;
}

// No shell reads its name, and what would run is only shown in its folder.
static void openFile(const QString &name, const QString &folder)
{
    const QString file = folder + '/' + name;
    if (!QFileInfo::exists(file))
        throw Failure("Couldn't open it: " + name + " isn't there yet.");
    openAddress(QUrl::fromLocalFile(Opening::runs(file) ? QFileInfo(file).path() : file));
}

std::optional<Service> Creations::open(const Creation &creation, bool onNetwork)
{
    // An unknown blueprint counts as an empty one and so ends in the Failure about how to open it.
    const Blueprint blueprint = Blueprints::named(creation.blueprint).value_or(Blueprint());
    if (!blueprint.run.isEmpty() || !blueprint.serve.isEmpty()) {
        // A program goes before a preview when the blueprint has both; `onNetwork` matters to the
        // preview alone.
        const Service service =
            blueprint.run.isEmpty() ? Services::preview(creation, blueprint, onNetwork) : Services::program(creation, blueprint);
        openAddress(Services::local(service));
        return service;
    }
    if (blueprint.open.isEmpty())
        throw Failure("The " + creation.blueprint + " blueprint doesn't say how to open what it makes; its files are in " +
            PathPattern::abbreviated(creation.folder) + ".");
    if (const std::optional<QString> file = namedFile(blueprint.open))
        openFile(*file, creation.folder);
    else if (const std::optional<QString> problem = StageChecks::run(blueprint.open, creation.folder))
        throw Failure("Couldn't open it" + (problem->isEmpty() ? "." : ": " + *problem));
    return {};
}
