#include "Made/Previews/OfficePaper.h"

#include "Made/Previews/PageShots.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Programs/Sandbox.h"
#include "Platform/ThisProgram.h"

#include <QFileInfo>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>

using namespace std::chrono_literals;

static const QString &program()
{
    static const QString found = QStandardPaths::findExecutable("soffice");
    return found;
}

// Where the program and what belongs to it lie.
static QString home()
{
    return QFileInfo(Files::resolved(program())).path().section('/', 0, -2);
}

bool OfficePaper::isPossible()
{
    return !program().isEmpty();
}

QString OfficePaper::of(const QString &document)
{
    static SerialGate gate;
    return gate.run([&]() -> QString {
        throwIfCancelled();
        const QFileInfo file(document);
        const QString folder = ThisProgram::cacheFolder() + "/Previews";
        const QString kept = folder + '/' + PageShots::name(document, file.lastModified()).section('.', 0, 0) + ".pdf";
        if (!isPossible() || !file.exists() || QFileInfo::exists(kept))
            return QFileInfo::exists(kept) ? kept : QString();
        const QTemporaryDir place;
        const QString source = Files::resolved(document), work = Files::resolved(place.path());
        // Nobody asked for the picture, and a document may name pages and files that would be fetched. So there are none.
        Sandbox sandbox{.places = {{source, Sandbox::Access::Reading}, {work, Sandbox::Access::Writing}}};
        for (const QString &needed :
            QStringList{"/proc", home(), "/var/cache/fontconfig"} + QStandardPaths::standardLocations(QStandardPaths::FontsLocation))
            sandbox.places[needed] = Sandbox::Access::Reading;
        ProgramCommand command = sandbox.command("exec \"$0\" \"$@\"", work);
        // With a profile of its own it never meets the office program that the user has open.
        command.arguments += {program(), "-env:UserInstallation=" + QUrl::fromLocalFile(work + "/profile").toString(), "--headless",
            "--convert-to", "pdf", "--outdir", work, source};
        try {
            Programs::run(command, {.time = 90s});
            const QByteArray paper = Files::existing(work + '/' + QFileInfo(source).completeBaseName() + ".pdf");
            Files::makeFolder(folder);
            Files::write(kept, paper);
            return kept;
        } catch (const Failure &) {
            return {};
        }
    });
}
