#include "Creations/StagePrograms.h"

#include "Platform/Failure.h"
#include "Platform/Programs/Shell.h"

std::optional<QString> StageChecks::run(const QString &command, const QString &folder)
{
    try {
        const ShellResult result = Shell::run(command, folder, runLimit, 4000, {});
        if (result.timedOut)
            return "it took longer than " + QString::number(runLimit.count()) + " seconds";
        return result.exitCode == 0 ? std::nullopt : std::optional(result.output.trimmed());
    } catch (const Failure &failure) {
        return failure.message();
    }
}
