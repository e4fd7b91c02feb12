#include "Made/Previews/OfficePaper.h"

#include "Made/Previews/PageShots.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Programs.h"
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
        // With a profile of its own it never meets the office program that the user has open.
        Programs::run({.program = program(),
                          .arguments = {"-env:UserInstallation=" + QUrl::fromLocalFile(place.filePath("profile")).toString(), "--headless",
                              "--convert-to", "pdf", "--outdir", place.path(), document}},
            {.time = 90s});
        try {
            const QByteArray paper = Files::existing(place.filePath(file.completeBaseName() + ".pdf"));
            Files::makeFolder(folder);
            Files::write(kept, paper);
            return kept;
        } catch (const Failure &) {
            return {};
        }
    });
}
