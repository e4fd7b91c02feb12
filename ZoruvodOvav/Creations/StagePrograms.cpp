#include "Creations/StagePrograms.h"

#include "Platform/Failure.h"
#include "Platform/Shell.h"

std::optional<QString> StageChecks::run(const QString &command, const QString &folder)
{
    constexpr std::chrono::seconds limit{300};
    try {
        const ShellResult result = Shell::run(command, folder, limit, 4000, {});
        if (result.timedOut)
            return "it took longer than " + QString::number(limit.count()) + " seconds";
        return result.exitCode == 0 ? std::nullopt : std::optional(result.output.trimmed());
    } catch (const Failure &failure) {
        return failure.message();
    }
}
